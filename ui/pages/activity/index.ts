export { activityActionStyle, describeActivity } from './entry.ts';
