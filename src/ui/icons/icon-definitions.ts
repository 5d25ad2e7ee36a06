import drawings from './icon-drawings.json'

/** One pictogram: a single filled outline in the text's colour. */
export interface IconDefinition {
  readonly name: string
  readonly path: string
  readonly viewBox: string
}

type Drawing = Omit<IconDefinition, 'name'>

function nameDrawings<Key extends string>(table: Record<Key, Drawing>): Readonly<Record<Key, IconDefinition>> {
  const named = {} as Record<Key, IconDefinition>
  for (const name in table) named[name] = Object.freeze({ name, ...table[name] })
  return Object.freeze(named)
}

export const ICON_DEFINITIONS = nameDrawings(drawings.icons)

/** The spinner, the chain of a connection, and the filled forms that a sidebar button shows while its panel is open. */
export const STATE_ICONS = nameDrawings(drawings.more)

/** For components that get an icon by its name, which may come from stored data: an unknown name finds nothing. */
export const ICONS_BY_NAME: Readonly<Record<string, IconDefinition | undefined>> = Object.freeze({
  ...ICON_DEFINITIONS,
  ...STATE_ICONS,
})

export function isIconDefinition(value: unknown): value is IconDefinition {
  return typeof value === 'object' && value !== null && 'path' in value && 'viewBox' in value
}
