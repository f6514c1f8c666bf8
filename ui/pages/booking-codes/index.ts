export { loadCodeState, NoCodesYet } from './NoCodesYet.tsx';
