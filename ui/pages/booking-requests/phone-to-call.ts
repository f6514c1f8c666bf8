import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { isolated } from '../../shell/display/format.ts';

/** Whom to tell about a decision: a university's students themselves, if they have given a number of their own. */
export function usePhoneToCall({ studentPhone, parentPhone }: ListedRequest) {
  const { isAcademic } = useVertical();
  return isolated((isAcademic && studentPhone) || parentPhone);
}
