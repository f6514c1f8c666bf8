import { type RefCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useVerticalT } from '../contexts/language.tsx';
import type { Controls } from '../kit/index.ts';
import type { Sending } from './changes.ts';
import { Draft } from './draft.ts';
import { useDraft } from './drafts.tsx';
import { type Message, Refusal, toastMessage, toNotice } from './errors.ts';
import { type ActionOptions, useAction } from './operations.ts';

/** What a rule says when it is broken: `!name.trim() && 'groups.validation.name_required'`. */
type Verdict = Message | false | '' | 0 | null | undefined;

interface FormOptions<V, R, S> extends Omit<ActionOptions<[V], NoInfer<R>>, 'tell'>, Sending<V, S> {
  initial: V;
  /**
   * For a form that stands as long as its page: whenever `initial` is another object, it shows what has been stored
   * meanwhile, but for what was typed.
   */
  follows?: boolean;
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
  inline?: boolean | 'and as a toast';
  /** What its card is called, on a page with a button that saves something else. */
  title?: string;
  /** Brings the form into view, where it stands on one of several tabs. */
  show?: () => void;
  /** Whether half-filled it is not left unasked; false behind a closed dialog, and for what only filters a page. */
  guarded?: boolean;
  /** Half-filled, it outlasts its tab or view under this name, and is found there again: `ticket-${id}`. */
  keptAs?: string;
}

/** Parts of a long form take it as a property: `form: FormState<GroupValues>`. */
export type FormState<V extends object> = ReturnType<typeof useForm<V, unknown>>;

/**
 * The values of a form, its rules, and the action that saves it; `done`, `failed`, `codes`, `close` and `after`
 * are those of `useAction`.
 * A form is drawn only while it is open, and so always begins at `initial`; half-filled, it is not left unasked.
 * While one of its controls holds a text that means nothing, `submit` leads there and sends nothing.
 *
 *     <Input {...form.bind('name')} />
 *     <Switch {...form.bindChecked('active')} />
 */
export function useForm<V extends object, R, S extends object = V>(options: FormOptions<V, R, S>) {
  const { initial, follows, rules, fieldRules, save, inline, title, show, guarded = true, close } = options;
  const t = useVerticalT();
  const draft = useDraft(drafts => drafts.left<V>(options.keptAs) ?? new Draft(initial));
  Object.assign(draft, { initial, title, show, guarded, keptAs: options.keptAs });
  const { values, controls } = draft;
  const [attempted, setAttempted] = useState(false);
  const [error, setError] = useState<string>();
  const [mistake, setMistake] = useState<{ field: string }>();

  const hasBegun = useRef(false);
  const follow = useEffectEvent((stored: V) => {
    // What it begins with may only stand for what is still loading: a draft that was left is not compared with that.
    if (follows && hasBegun.current) draft.follow(stored, options.together);
    hasBegun.current = true;
  });
  // Before it is painted, or the last values would flash up.
  useLayoutEffect(() => follow(initial), [initial]);

  const brokenFields = Object.entries<Verdict>(fieldRules?.(values) ?? {}).flatMap(([name, verdict]) =>
    verdict ? [[name, toNotice(verdict, t).text]] : [],
  );

  function tell(message: string) {
    setError(message);
    if (inline === 'and as a toast') toastMessage(message);
  }

  const action = useAction<[V], R>(
    async sent => {
      setAttempted(true);
      setError(undefined);
      const [field = brokenFields[0]?.[0], broken] =
        Object.entries<Verdict>(rules?.(sent) ?? {}).find(([, verdict]) => verdict) ?? [];
      setMistake(field === undefined ? undefined : { field });
      if (field !== undefined) show?.();
      if (broken) throw new Refusal(broken);
      return field === undefined && draft.store(save, options);
    },
    { ...options, tell: inline ? tell : undefined },
  );
  useEffect(() => {
    if (mistake && !action.busy) controls.leadToFault();
  }, [mistake, action.busy, controls]);

  const submit = async () => !action.busy && draft.leadToUnread() && action(draft.values);

  return {
    ...fieldsOver(
      values,
      changes => {
        draft.change(changes);
        if (mistake && mistake.field in changes) setMistake(undefined);
      },
      { controls, mistaken: mistake?.field },
    ),
    controls,
    errors: Object.fromEntries(attempted ? brokenFields : []) as { [K in keyof V]?: string },
    error,
    busy: action.busy,
    isChanged: draft.isChanged,
    /** Answers whether it was stored. */
    submit,
    /** Before something else is done with the row. False when what was typed couldn't be stored, which was told. */
    saveChanges: async () => !draft.isUnsaved || submit(),
    leadToUnread: draft.leadToUnread,
    restart: draft.restart,
    /** Marks a field that something other than its saving stumbled over, and leads there. */
    leadTo(field: keyof V & string) {
      show?.();
      setMistake({ field });
    },
    close,
  };
}

interface Bound<T> {
  value: T;
  onChange: (value: T) => void;
  ref?: RefCallback<HTMLElement>;
  'aria-invalid'?: true;
}

type FlagOf<V> = { [K in keyof V]: V[K] extends boolean ? K : never }[keyof V];

/** What the fields of a part take from the form around them. */
interface Surroundings {
  controls?: Controls;
  mistaken?: PropertyKey;
}

/** Of a form that may hold more than `V`, for fields that several have in common. */
export interface FormPart<V> extends Surroundings {
  values: V;
  set: (changes: Partial<V>) => void;
}

/** Ties controls to values, also to such as are kept outside a form: a loaded record that is edited in place. */
export function fieldsOver<V extends object>(
  values: V,
  set: (changes: Partial<V>) => void,
  { controls, mistaken }: Surroundings = {},
) {
  const setter = (name: keyof V) => (value: unknown) => set({ [name]: value } as Partial<V>);
  return {
    values,
    set,
    controls,
    mistaken,
    bind: <K extends keyof V>(name: K): Bound<V[K]> => ({
      value: values[name],
      onChange: setter(name),
      ref: controls?.add,
      ...(name === mistaken && { 'aria-invalid': true }),
    }),
    bindChecked: (name: FlagOf<V>) => ({ checked: Boolean(values[name]), onChange: setter(name) }),
  };
}
