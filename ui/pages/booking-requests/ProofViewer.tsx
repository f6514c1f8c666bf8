/*
 * Shows the payment photo of one request in a dialog. It fetches the request by its id, and the
 * address in the answer has to pass displayableProofUrl before the image or the link may use it.
 * Until there is an answer Pending takes the place; then come either the photo with its link or a
 * warning. ProofImage reports a failed load back, which can turn the first into the second.
 */
import { Download } from 'lucide-react';
import { useState } from 'react';
import { now } from '../../../common/clock.ts';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import {
  Banner,
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { ProofImage } from './ProofImage.tsx';
import { displayableProofUrl } from './payment.ts';

/** Loads the photo, which the list doesn't have. The heading is what it has to be compared with. */
export function ProofViewer({ request, onClose }: { request: ListedRequest; onClose: () => void }) {
  const t = useVerticalT();
  const loaded = useOperation(() => api.bookingRequests.get(request.id), [request.id]);
  // Set only if a `data:` address fails, since its content is then unreadable everywhere. An https
  // address that fails as an image keeps its link, because a new window may still show it.
  const [unreadable, setUnreadable] = useState(false);
  // Null both while loading and for an address that isn't allowed. That is why the warning also
  // asks for `loaded.data`: otherwise it would show before the answer came.
  const proof = displayableProofUrl(loaded.data?.paymentProofUrl);
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent allowEscapeClose allowOutsideClose>
        <DialogHeader>
          <DialogTitle>{request.studentName}</DialogTitle>
          <DialogDescription>
            {t('booking_requests.payment_dialog.reference_label', {
              ref: isolated(request.paymentReference || '—'),
            })}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="items-center justify-items-center-safe">
          {loaded.data === undefined && <Pending operation={loaded} />}
          {loaded.data && (!proof || unreadable) && (
            <Banner tone="warning">{t('booking_requests.proof_unreadable')}</Banner>
          )}
          {proof && !unreadable && (
            <>
              <ProofImage src={proof} onError={() => setUnreadable(proof.startsWith('data:'))} />
              {/* An https address can't be downloaded like this. It opens in a new window instead. */}
              <a
                href={proof}
                download={`payment-proof-${+now()}.png`}
                target="_blank"
                rel="noreferrer"
                className="btn btn-outline"
              >
                <Download />
                {t('common.download')}
              </a>
            </>
          )}
        </DialogBody>
        <DialogFooter>
          <Button onClick={onClose}>{t('common.close')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
