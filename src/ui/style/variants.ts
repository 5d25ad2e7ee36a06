type Names = readonly string[]

export interface VariantConfiguration {
  readonly flags?: Names
  /** Group to its variants, in the order in which flags count. */
  readonly config: Readonly<Record<string, Names>>
  readonly defaults?: Readonly<Record<string, string>>
}

type NameOf<C extends VariantConfiguration> = C['config'][keyof C['config']][number]
type FlagOf<C extends VariantConfiguration> = C['flags'] extends Names ? C['flags'][number] : never

/** What a component with these variants takes: the group's value, or a variant's name as a flag. */
export type VariantProps<C extends VariantConfiguration> = {
  [Group in keyof C['config']]?: C['config'][Group][number] | null
} & { [Name in NameOf<C> | FlagOf<C>]?: boolean }

/** What was chosen: the name under its group, and true under the name. */
export type Variants<C extends VariantConfiguration> = VariantProps<C>

type Props = Readonly<Record<string, unknown>>

const called = (value: unknown, props: Props): unknown => (typeof value === 'function' ? value(props) : value)

/** Reads one group: a named value beats flags, the first flag beats later ones, and null means none at all. */
export function readVariantGroup(
  props: Props,
  group: string,
  names: Names,
  fallback?: string,
): Record<string, unknown> {
  const value = called(props[group], props)
  const chosen: Record<string, unknown> = { [group]: value }
  for (const name of names) {
    const flag = called(props[name], props)
    if (value === name && flag !== false) chosen[name] = true
    else if (flag !== undefined) chosen[name] = flag
    if (chosen[name] && !chosen[group]) chosen[group] = name
  }
  if (!chosen[group] && fallback && value !== null && chosen[fallback] !== false) {
    chosen[group] = fallback
    chosen[fallback] = true
  }
  return chosen
}

/** Makes a parser that takes the variant props out of a component's props. */
export function defineVariants<const C extends VariantConfiguration>({ flags = [], config, defaults = {} }: C) {
  const groups = Object.entries(config)
  const own = new Set([...flags, ...groups.flatMap(([group, names]) => [group, ...names])])

  return function parseVariants<P extends object>(props: P): [Omit<P, keyof VariantProps<C>>, Variants<C>] {
    const all = props as Props
    const rest = Object.fromEntries(Object.entries(all).filter(([name]) => !own.has(name)))
    const variants: Record<string, unknown> = {}
    for (const [group, names] of groups) Object.assign(variants, readVariantGroup(all, group, names, defaults[group]))
    for (const flag of flags) if (called(all[flag], all)) variants[flag] = true
    return [rest as Omit<P, keyof VariantProps<C>>, variants as Variants<C>]
  }
}
