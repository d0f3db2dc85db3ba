declare const secret: unique symbol

/**
 * A key or password. In the settings every field for one has this type: they are stored sealed, and where they stand
 * doesn't compile until it is named in `main/shell/data/settings/settings-keys.ts`.
 */
export type Secret = string & { readonly [secret]?: true }

/** Where a record holds secrets: "providers.*.apiKey". A star stands for every entry. */
export type SecretPath<Held> = Held extends readonly (infer Entry)[]
  ? `*.${SecretPath<Entry>}`
  : Held extends object
    ? {
        [Name in keyof Held & string]-?: PathFrom<string extends Name ? '*' : Name, NonNullable<Held[Name]>>
      }[keyof Held & string]
    : never

type PathFrom<Name extends string, Value> = Value extends string
  ? typeof secret extends keyof Value
    ? Name
    : never
  : `${Name}.${SecretPath<Value>}`
