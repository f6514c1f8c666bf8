import { LocateFixed } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { refuse, useAction } from '../../shell/data/operations.ts';
import { Button, Field, FieldRow, Ltr, NumberInput, Select, SwitchRow } from '../../shell/kit/index.ts';
import type { SettingsDraft } from './draft.ts';
import { NumberSetting } from './NumberSetting.tsx';
import { Frame, Section } from './Section.tsx';

const DECIMALS = 6;

/** Whether students must be at the centre to check in, and where that is. */
export function LocationCheck({ draft }: { draft: SettingsDraft }) {
  const { t } = useLanguage();
  const { attendanceGeofenceLat: lat, attendanceGeofenceLng: lng } = draft.values;

  const capture = useAction(
    async () => {
      if (!navigator.geolocation) refuse('settings.general.attendance_geofence_unsupported');
      const { coords } = await currentPosition().catch(() =>
        refuse('settings.general.attendance_geofence_denied'),
      );
      draft.set({
        attendanceGeofenceLat: Number(coords.latitude.toFixed(DECIMALS)),
        attendanceGeofenceLng: Number(coords.longitude.toFixed(DECIMALS)),
      });
    },
    { done: 'settings.general.attendance_geofence_captured' },
  );

  return (
    <Section>
      <SwitchRow
        label={t('settings.general.attendance_geofence')}
        hint={t('settings.general.attendance_geofence_help')}
        {...draft.bindChecked('attendanceGeofenceEnabled')}
      />
      {draft.values.attendanceGeofenceEnabled && (
        <Frame>
          <div className="flex flex-wrap items-center gap-3">
            <Button icon={LocateFixed} busy={capture.busy} onClick={capture}>
              {t('settings.general.attendance_geofence_use_current')}
            </Button>
            <span className="muted">
              {lat !== null && lng !== null ? (
                <Ltr>{`${lat}, ${lng}`}</Ltr>
              ) : (
                t('settings.general.attendance_geofence_not_set')
              )}
            </span>
          </div>
          <FieldRow>
            <Field label={t('settings.general.attendance_geofence_lat')}>
              <NumberInput {...draft.bind('attendanceGeofenceLat')} held decimals={DECIMALS} />
            </Field>
            <Field label={t('settings.general.attendance_geofence_lng')}>
              <NumberInput {...draft.bind('attendanceGeofenceLng')} held decimals={DECIMALS} />
            </Field>
            <Field label={t('settings.general.attendance_geofence_radius')}>
              <NumberSetting draft={draft} name="attendanceGeofenceRadiusMeters" range="30–5000" />
            </Field>
            <Field label={t('settings.general.attendance_geofence_mode')}>
              <Select
                {...draft.bind('attendanceGeofenceMode')}
                value={draft.values.attendanceGeofenceMode || 'flag'}
                options={[
                  { value: 'flag', label: t('settings.general.attendance_geofence_mode_flag') },
                  { value: 'block', label: t('settings.general.attendance_geofence_mode_block') },
                ]}
              />
            </Field>
          </FieldRow>
        </Frame>
      )}
    </Section>
  );
}

const currentPosition = () =>
  new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject, { enableHighAccuracy: true, timeout: 10_000 }),
  );
