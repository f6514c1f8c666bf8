export { NoCodesYet } from './NoCodesYet.tsx';
