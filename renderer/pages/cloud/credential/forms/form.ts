/** What a form holds, by the name of the field. */
export type Values = Record<string, string | number | boolean | undefined>;

export interface Hint {
  text: string;
  /** The vendor's page that tells more. */
  docs?: string;
}

export interface Option {
  label: string;
  value: string | number;
  /** Shown while this one is chosen. */
  hint?: Hint;
}

export interface Field<Own = Values> {
  name: keyof Own & string;
  label: string;
  /** A line of text by default. */
  kind?: 'secret' | 'lines' | 'number' | 'choice' | 'select' | 'switch' | 'slider';
  placeholder?: string;
  options?: Option[];
  /** What else its control takes. */
  control?: object;
  hint?: Hint;
  /** Stands among the settings that hardly anybody changes. */
  advanced?: boolean;
  /** Comes back as soon as the field is emptied. */
  fallback?: string;
  /** Only fills other fields and is never stored. */
  helper?: boolean;
  /** A field that is not shown is neither checked nor stored. */
  shown?(config: Own): boolean;
  /** What it does to the fields once it has been left or chosen. */
  settled?(config: Own): Partial<Own> | undefined;
  /** What to say when it is empty. */
  required?: string;
  /** What else is wrong with it. */
  problem?(config: Own): string | false;
}

export interface Notice {
  type: 'info' | 'warning' | 'error';
  title: string;
  description?: string;
}

/** All that a type of credential keeps, and how it is asked for. What is stored has the order of the defaults. */
export interface ConfigForm<Own = Values> {
  title: string;
  defaults: Own;
  fields: Field<Own>[];
  /** What must be known before anything is typed. */
  notice?(config: Own): Notice | undefined;
  footnote?: string;
  /** Puts in order what was typed, before it is checked. Trims every text by default. */
  tidied?(config: Own): Own;
  /** What saving puts right in a form without problems, and how the operator hears of it. */
  correction?(config: Own): { change: Partial<Own>; notice: string } | undefined;
  /** The last step before storing. */
  stored?(config: Own): Values;
  /** Tries out the settings without storing them. */
  test?(config: Values): Promise<unknown>;
}

/** Lets the compiler hold a form against its defaults. */
export const defineForm = <Own extends Values>(form: ConfigForm<Own>): ConfigForm => form;

export const isShown = (field: Field, config: Values) => field.shown?.(config) ?? true;

export function tidiedConfig(form: ConfigForm, config: Values): Values {
  if (form.tidied) return form.tidied(config);
  const fallbacks = Object.fromEntries(form.fields.map(({ name, fallback }) => [name, fallback]));
  return Object.fromEntries(
    Object.entries(config).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.trim() || (fallbacks[name] ?? '') : value,
    ]),
  );
}

/** What is wrong with each field, by its name. */
export const problemsOf = (form: ConfigForm, config: Values): Record<string, string> =>
  Object.fromEntries(
    form.fields.flatMap((field) => {
      if (!isShown(field, config)) return [];
      const problem = (!config[field.name] && field.required) || field.problem?.(config);
      return problem ? [[field.name, problem]] : [];
    }),
  );

export function storedConfig(form: ConfigForm, config: Values): Values {
  const left = new Set(
    form.fields.filter((field) => field.helper || !isShown(field, config)).map(({ name }) => name),
  );
  const kept = Object.fromEntries(Object.entries(config).filter(([name]) => !left.has(name)));
  return form.stored?.(kept) ?? kept;
}
