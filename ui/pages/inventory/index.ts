export { productDisplayName } from './products.ts';
export { StudentSalesTab } from './StudentSalesTab.tsx';
