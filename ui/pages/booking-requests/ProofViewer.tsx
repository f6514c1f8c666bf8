import { Download } from 'lucide-react';
import { useState } from 'react';
import { now } from '../../../common/clock.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  Banner,
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { displayableProofUrl } from './payment.ts';

/** Loads the photo, which the list doesn't have. */
export function ProofViewer({ requestId, onClose }: { requestId: string; onClose: () => void }) {
  const t = useVerticalT();
  const request = useOperation(() => api.bookingRequests.get(requestId), [requestId]);
  const [unreadable, setUnreadable] = useState(false);
  const proof = displayableProofUrl(request.data?.paymentProofUrl);
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent allowEscapeClose allowOutsideClose>
        <DialogHeader>
          <DialogTitle>{t('booking_requests.row.view_proof')}</DialogTitle>
        </DialogHeader>
        <DialogBody className="items-center justify-items-center">
          {request.data === undefined && <Pending operation={request} />}
          {request.data && (!proof || unreadable) && (
            <Banner tone="warning">{t('booking_requests.proof_unreadable')}</Banner>
          )}
          {proof && !unreadable && (
            <>
              <img
                src={proof}
                alt={t('booking_requests.proof_alt')}
                className="w-full rounded-md bg-white"
                onError={() => setUnreadable(proof.startsWith('data:'))}
              />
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
