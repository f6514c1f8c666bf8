export { BookingField } from './BookingField.tsx';
export { BookingStepIndicator } from './BookingStepIndicator.tsx';
export { type PaymentMethod, paymentOffer } from './booking.ts';
export { Choices, ScheduleLines } from './Choices.tsx';
export {
  fetchFormConfig,
  loadFormConfig,
  readCachedFormConfig,
  saveFormConfig,
} from './form-config.service.ts';
export * from './form-config.ts';
export { MethodName } from './MethodName.tsx';
export { useTermText } from './texts.ts';
