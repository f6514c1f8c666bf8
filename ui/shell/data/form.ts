import { type RefCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useVerticalT } from '../contexts/language.tsx';
import type { Controls } from '../kit/index.ts';
import { differ, type Sending } from './changes.ts';
import { Draft } from './draft.ts';
import { useDraft } from './drafts.tsx';
import { type Message, Refusal, toastMessage, toNotice } from './errors.ts';
import { type ActionOptions, useAction } from './operations.ts';

/** What a rule returns: a message if the rule is broken. */
type Verdict = Message | false | '' | 0 | null | undefined;

interface FormOptions<V, R, S> extends Omit<ActionOptions<[V], NoInfer<R>>, 'tell'>, Sending<V, S> {
  initial: V;
  /**
   * Loads the values of the record that the form edits: the list on an open page may be hours old. The form opens at
   * once with `initial`, and keeps what is typed meanwhile. A save waits for the load, and repeats one that has failed.
   */
  stored?: () => Promise<V>;
  /** For a form that is always open: when `initial` changes, it is shown in the fields that the user hasn't changed. */
  follows?: boolean;
  /**
   * The first broken rule is shown like a failure, and its field is marked and gets the focus:
   * `{ name: !name.trim() && 'groups.validation.name_required' }`.
   */
  rules?: (values: V) => { [K in keyof V]?: Verdict };
  /** The `rules` of these fields are for what the user types: a value that was stored before can always be saved. */
  checkedIfChanged?: NoInfer<keyof V & string>[];
  /** Shown below their fields after the first attempt to save: `<Field error={form.errors.name}>`. */
  fieldRules?: (values: V) => { [K in keyof V]?: Verdict };
  /**
   * Create a row from `record`, but update one only with `changes`, the fields that the user has changed. The others
   * may be hours old, and would undo colleagues' changes.
   */
  save: (record: S, changes: Partial<S>, values: V) => Promise<R | false>;
  /** Broken `rules` and failures become `error`, which a `FormDialog` shows above its buttons, instead of a toast. */
  inline?: boolean | 'and as a toast';
  /** Opens the tab on which the form is. */
  show?: () => void;
  /** Asks before unsaved input is lost. False for a closed dialog, and for fields that only filter a page. */
  guarded?: boolean;
  /** Keeps unsaved input under this name when the form's tab or view is left: `ticket-${id}`. */
  keptAs?: string;
}

/** For the parts of a long form: `form: FormState<GroupValues>`. */
export type FormState<V extends object> = ReturnType<typeof useForm<V, unknown>>;

/**
 * The values of a form, its rules, and the action that saves it; `done`, `failed`, `codes`, `close` and `after`
 * are those of `useAction`. Render a form only while it is open, so that it always begins with `initial`.
 *
 *     <Input {...form.bind('name')} />
 *     <Switch {...form.bindChecked('active')} />
 */
export function useForm<V extends object, R, S extends object = V>(options: FormOptions<V, R, S>) {
  const { initial, stored, follows, rules, fieldRules, save, inline, show, guarded = true, close } = options;
  const { checkedIfChanged = [] } = options;
  const t = useVerticalT();
  const draft = useDraft(drafts => drafts.keptAs<V>(options.keptAs) ?? new Draft(initial));
  Object.assign(draft, { initial, show, guarded, keptAs: options.keptAs });
  const { values, controls } = draft;
  const [attempted, setAttempted] = useState(false);
  const [error, setError] = useState<string>();
  const [mistake, setMistake] = useState<{ field: string }>();

  const hasBegun = useRef(false);
  const follow = useEffectEvent((stored: V) => {
    // The first `initial` may be a placeholder while the values load. A kept draft must not be compared with it.
    if (follows && hasBegun.current) draft.follow(stored, options.together);
    hasBegun.current = true;
  });
  // A layout effect, since the old values would flash up otherwise.
  useLayoutEffect(() => follow(initial), [initial]);

  draft.load = stored && (async () => draft.follow(await stored(), options.together));
  useEffect(() => void draft.loaded()?.catch(() => {}), [draft]);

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
      const unchecked: string[] = checkedIfChanged.filter(name => !differ(sent[name], draft.base[name]));
      const [field = brokenFields[0]?.[0], broken] =
        Object.entries<Verdict>(rules?.(sent) ?? {}).find(
          ([name, verdict]) => verdict && !unchecked.includes(name),
        ) ?? [];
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

  const submit = async () => !action.busy && draft.leadToUnreadable() && action(draft.values);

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
    /** The stored values, as far as the user has seen them. */
    base: draft.base,
    errors: Object.fromEntries(attempted ? brokenFields : []) as { [K in keyof V]?: string },
    error,
    busy: action.busy,
    isChanged: draft.isChanged,
    /** Returns whether the form was stored. */
    submit,
    /** Call it before another action on the row. Returns false, after a message, if the changes couldn't be stored. */
    saveChanges: async () => !draft.isUnsaved || submit(),
    leadToUnreadable: draft.leadToUnreadable,
    restart: draft.restart,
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

/** What a group of fields needs from its form. */
interface Surroundings {
  controls?: Controls;
  mistaken?: PropertyKey;
}

/** For fields that several forms have in common. Each form may have other values besides `V`. */
export interface FormPart<V> extends Surroundings {
  values: V;
  set: (changes: Partial<V>) => void;
}

/** Binds controls to values. Also for use without a form, for example on a loaded record that is edited in place. */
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
