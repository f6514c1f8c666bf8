export { methodName } from './method.ts';
