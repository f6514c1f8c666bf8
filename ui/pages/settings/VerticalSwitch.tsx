import { useEffect, useEffectEvent, useState } from 'react';
import { textOrNull } from '../../../common/input.ts';
import type { Vertical } from '../../../db/schema/tenancy.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Field,
  Input,
  LoadingState,
  Textarea,
} from '../../shell/kit/index.ts';
import { modeName, otherMode } from './modes.ts';
import {
  Consequences,
  FinalWarning,
  isStandard,
  Outcome,
  StepMarker,
  type SwitchOutcome,
} from './VerticalSwitchSteps.tsx';

const STEPS = ['warning', 'reason', 'confirm'] as const;
type Step = (typeof STEPS)[number];
const REASON_LENGTH = 500;

const DESCRIPTIONS = {
  warning: 'settings.vertical.switch.step1_desc',
  reason: 'settings.vertical.switch.step2_desc',
  confirm: 'settings.vertical.switch.step3_desc',
} as const;

interface VerticalSwitchProps {
  current: Vertical;
  onClose: () => void;
  /** Called when the dialog closes after a switch, in whatever way. */
  onSwitched: () => void;
}

export function VerticalSwitch({ current, onClose, onSwitched }: VerticalSwitchProps) {
  const { t, dir } = useLanguage();
  const { reload } = useVertical();
  const [step, setStep] = useState<Step>('warning');
  const [typed, setTyped] = useState('');
  const [outcome, setOutcome] = useState<SwitchOutcome>();

  const { data: eligibility } = useOperation(() => api.tenants.checkVerticalSwitchEligibility(), [], {
    failed: 'settings.vertical.errors.load_failed',
    onFailed: onClose,
  });

  const target = otherMode(current);
  const phrase = t('settings.vertical.switch.confirmation_phrase');
  const needsPhrase = Boolean(eligibility && isStandard(eligibility));

  const form = useForm({
    initial: { reason: '' },
    save: ({ reason }) =>
      api.tenants.setVertical({
        newVertical: target,
        reason: textOrNull(reason),
        confirmationText: needsPhrase ? typed.trim() : null,
      }),
    done: ({ changed }) => (changed ? undefined : { key: 'settings.vertical.switch.already', tone: 'info' }),
    after(reply) {
      if (reply.changed) return setOutcome(reply);
      onClose();
      return reload(); // somebody else has already switched
    },
    failed: 'settings.vertical.errors.switch_failed',
    codes: {
      VERTICAL_COOLDOWN_ACTIVE: ({ details }) => ({
        key: 'settings.vertical.errors.cooldown_active',
        params: { days: (details as { daysLeft?: number } | undefined)?.daysLeft ?? '?' },
      }),
    },
  });

  function close() {
    if (form.busy) return;
    onClose();
  }

  // Also called if going back to the previous page closes the dialog.
  const onLeft = useEffectEvent(() => outcome && onSwitched());
  useEffect(() => () => void onLeft(), []);

  const position = STEPS.indexOf(step);
  const [previous, next] = [STEPS[position - 1], STEPS[position + 1]];

  return (
    <Dialog open onOpenChange={close}>
      <DialogContent allowEscapeClose allowOutsideClose>
        <DialogHeader>
          <DialogTitle>
            {outcome
              ? t('settings.vertical.switch.done_title')
              : t('settings.vertical.switch.title', { target: t(modeName(target)) })}
          </DialogTitle>
          <DialogDescription>
            {t(outcome ? 'settings.vertical.switch.done_desc' : DESCRIPTIONS[step])}
          </DialogDescription>
        </DialogHeader>

        <DialogBody>
          {!eligibility && <LoadingState />}
          {outcome && <Outcome {...outcome} />}
          {eligibility && !outcome && (
            <>
              <StepMarker steps={STEPS} position={position} />
              {step === 'warning' && <Consequences current={current} eligibility={eligibility} />}
              {step === 'reason' && (
                <Field
                  label={t('settings.vertical.switch.reason_label')}
                  hint={t('settings.vertical.switch.reason_hint')}
                >
                  <Textarea
                    {...form.bind('reason')}
                    rows={4}
                    maxLength={REASON_LENGTH}
                    placeholder={t('settings.vertical.switch.reason_placeholder')}
                  />
                </Field>
              )}
              {step === 'confirm' && <FinalWarning target={target} eligibility={eligibility} />}
              {step === 'confirm' && needsPhrase && (
                <Field label={t('settings.vertical.switch.type_to_confirm', { phrase })}>
                  <Input value={typed} onChange={setTyped} dir={dir} placeholder={phrase} autoFocus />
                </Field>
              )}
            </>
          )}
        </DialogBody>

        {outcome ? (
          <DialogFooter>
            <Button variant="primary" onClick={close}>
              {t('common.done')}
            </Button>
          </DialogFooter>
        ) : (
          <DialogFooter>
            <Button disabled={form.busy} onClick={previous ? () => setStep(previous) : close}>
              {t(previous ? 'common.back' : 'common.cancel')}
            </Button>
            {next ? (
              <Button
                key="next"
                variant="primary"
                disabled={!eligibility || form.values.reason.length > REASON_LENGTH}
                onClick={() => setStep(next)}
              >
                {t('common.next')}
              </Button>
            ) : (
              // A separate button, so that holding Enter on "Next" doesn't also make the switch.
              <Button
                key="switch"
                variant="danger"
                busy={form.busy}
                disabled={needsPhrase && typed.trim() !== phrase.trim()}
                onClick={form.submit}
              >
                {t(form.busy ? 'settings.vertical.switch.switching' : 'settings.vertical.switch.confirm')}
              </Button>
            )}
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  );
}
