export { activityActionStyle, describeActivity } from './entry.ts';
export { useSharedNames } from './shared-names.ts';
