import { useEffect, useRef, useState } from 'react';
import { useVerticalT } from '../contexts/language.tsx';
import { leadToMistake } from '../kit/fields/form.tsx';
import { recordAndChanges, type Sending } from './changes.ts';
import { type Message, Refusal, toNotice } from './errors.ts';
import { type ActionOptions, useAction } from './operations.ts';
import { differ, useUnsaved } from './unsaved.ts';

/** What a rule says when it is broken: `!name.trim() && 'groups.validation.name_required'`. */
type Verdict = Message | false | '' | 0 | null | undefined;

interface FormOptions<V, R, S> extends Omit<ActionOptions<[V], NoInfer<R>>, 'tell'>, Sending<V, S> {
  initial: V;
  /**
   * The first that is broken is told like a failure, and the field it is named after is marked and gets the focus:
   * `{ name: !name.trim() && 'groups.validation.name_required' }`.
   */
  rules?: (values: V) => { [K in keyof V]?: Verdict };
  /** Shown under their fields from the first attempt on: `<Field error={form.errors.name}>`. */
  fieldRules?: (values: V) => { [K in keyof V]?: Verdict };
  /**
   * A new row takes the whole record, a stored one the `changes`: what the person has changed since the form showed
   * it. The rest may be hours old, and would undo what colleagues have saved since.
   */
  save: (record: S, changes: Partial<S>, values: V) => Promise<R | false>;
  /** Broken `rules` and failures become `error`, which a `FormDialog` shows above its buttons, and no toast. */
  inline?: boolean;
  /** The id of the card that it stands in, on a page with a button that saves something else. */
  cardId?: string;
  /** For a form that stays while its dialog is closed. */
  open?: boolean;
}

/** Parts of a long form take it as a property: `form: FormState<GroupValues>`. */
export type FormState<V extends object> = ReturnType<typeof useForm<V, unknown>>;

interface Bound<T> {
  value: T;
  onChange: (value: T) => void;
  'aria-invalid'?: true;
}

type FlagOf<V> = { [K in keyof V]: V[K] extends boolean ? K : never }[keyof V];

/**
 * The values of a form, its rules, and the action that saves it; `done`, `failed`, `codes`, `close` and `after`
 * are those of `useAction`.
 * A form is drawn only while it is open, and so always begins at `initial`; half-filled, it is not left unasked.
 *
 *     <Input {...form.bind('name')} />
 *     <Switch {...form.bindChecked('active')} />
 */
export function useForm<V extends object, R, S extends object = V>(options: FormOptions<V, R, S>) {
  const { initial, rules, fieldRules, save, inline, open, close } = options;
  const t = useVerticalT();
  const [values, setValues] = useState(initial);
  const [attempted, setAttempted] = useState(false);
  const [error, setError] = useState<string>();
  const [mistake, setMistake] = useState<{ field: string }>();
  useEffect(() => {
    if (mistake) leadToMistake();
  }, [mistake]);
  const stored = useUnsaved(values, open, options.cardId);
  /** What was sent by saves that failed, and has perhaps arrived all the same. */
  const attempts = useRef<V[]>([]);

  const brokenFields = Object.entries<Verdict>(fieldRules?.(values) ?? {}).flatMap(([name, verdict]) =>
    verdict ? [[name, toNotice(verdict, t).text]] : [],
  );

  const action = useAction<[V], R>(
    async sent => {
      setAttempted(true);
      setError(undefined);
      const [field = brokenFields[0]?.[0], broken] =
        Object.entries<Verdict>(rules?.(sent) ?? {}).find(([, verdict]) => verdict) ?? [];
      setMistake(field === undefined ? undefined : { field });
      if (broken) throw new Refusal(broken);
      if (field !== undefined) return false;
      const known = [stored.current, ...attempts.current];
      attempts.current.push(sent);
      const answer = await save(...recordAndChanges(known, sent, options), sent);
      if (answer === false) attempts.current.pop();
      else [stored.current, attempts.current] = [sent, []];
      return answer;
    },
    { ...options, tell: inline ? setError : undefined },
  );

  const isChanged = () => differ(values, stored.current);

  return {
    ...fieldsOver(
      values,
      changes => {
        setValues(last => ({ ...last, ...changes }));
        if (mistake && mistake.field in changes) setMistake(undefined);
      },
      mistake?.field,
    ),
    errors: Object.fromEntries(attempted ? brokenFields : []) as { [K in keyof V]?: string },
    error,
    busy: action.busy,
    async submit() {
      if (!action.busy) await action(values);
    },
    /** Before something else is done with the row. False when what was typed could not be stored, which has been told. */
    async saveChanges() {
      return !isChanged() || action(values);
    },
    /** Shows the row as it is stored now, unless something was typed: for a form that stands as long as its page. */
    follow(row: V) {
      if (isChanged()) return;
      stored.current = row;
      setValues(row);
    },
    close,
  };
}

/** Ties controls to values, also to such as are kept outside a form: a loaded record that is edited in place. */
export function fieldsOver<V extends object>(
  values: V,
  set: (changes: Partial<V>) => void,
  mistaken?: PropertyKey,
) {
  const setter = (name: keyof V) => (value: unknown) => set({ [name]: value } as Partial<V>);
  return {
    values,
    set,
    mistaken,
    bind: <K extends keyof V>(name: K): Bound<V[K]> => ({
      value: values[name],
      onChange: setter(name),
      ...(name === mistaken && { 'aria-invalid': true }),
    }),
    bindChecked: (name: FlagOf<V>) => ({ checked: Boolean(values[name]), onChange: setter(name) }),
  };
}
