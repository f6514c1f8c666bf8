import { useEffect, useEffectEvent, useState } from 'react';
import { ROTATION } from '../../../common/attendance.ts';
import { now } from '../../../common/clock.ts';
import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { errToMessage, toastMessage } from '../../shell/data/errors.ts';

const SECOND_MS = 1000;
const AGAIN_MS = 5000;

interface SessionCodeState {
  code: string | null;
  expiresAt: number | null;
  /** The last attempt to renew it failed. */
  stale: boolean;
}

/** The valid code, which is renewed regularly. Give the component the session's id as its key. */
export function useSessionCode({ id, rotationSeconds }: SessionWithGroup) {
  const t = useVerticalT();
  const [state, setState] = useState<SessionCodeState>();
  const tellFailure = useEffectEvent((error: unknown) =>
    toastMessage(errToMessage(error, t, 'attendance.toast.session_code_unavailable')),
  );

  useEffect(() => {
    const periodMs = (rotationSeconds || ROTATION.usual) * SECOND_MS;
    let timer: number | undefined;
    let stopped = false;
    let told = false;

    /** Returns when to fetch the next one. */
    async function fetchCode() {
      try {
        const { publicCode, codeExpiresAt } = await api.attendance.getPublicCode(id);
        const expiresAt = Date.parse(codeExpiresAt ?? '') || null;
        setState({ code: publicCode, expiresAt, stale: false });
        return Math.min(Math.max(expiresAt ? expiresAt - +now() : periodMs, SECOND_MS), periodMs);
      } catch (error) {
        console.error('[attendance.getPublicCode] failed:', error);
        setState(last => last && { ...last, stale: true });
        if (!told && !stopped) tellFailure(error);
        told = true;
        return AGAIN_MS;
      }
    }

    async function renew() {
      const waitMs = await fetchCode();
      if (!stopped) timer = window.setTimeout(renew, waitMs);
    }

    renew();
    return () => {
      stopped = true;
      clearTimeout(timer);
    };
  }, [id, rotationSeconds]);

  useEverySecond();
  const leftMs = state?.expiresAt ? state.expiresAt - +now() : null;
  return {
    code: state?.code,
    secondsLeft: leftMs === null ? null : Math.max(0, Math.ceil(leftMs / SECOND_MS)),
    // The next code has a second to arrive. Otherwise the alert would flash each time.
    stale: Boolean(state?.stale) || (leftMs !== null && leftMs <= -SECOND_MS),
  };
}

function useEverySecond() {
  const [, setClock] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setClock(+now()), SECOND_MS);
    return () => clearInterval(timer);
  }, []);
}
