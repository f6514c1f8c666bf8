export { StudentSalesTab } from './StudentSalesTab.tsx';
