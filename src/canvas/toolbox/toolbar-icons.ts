/** What a toolbar of the user's own can show before its name */
export const TOOLBAR_ICONS = [
  'heart',
  'star',
  'pin',
  'tag',
  'bookmark',
  'pen',
  'measure',
  'text',
  'shapes',
  'note',
  'construction',
  'engineering',
  'education',
  'legal',
  'finance',
  'realEstate',
  'it',
  'utilities',
  'architecture',
  'team',
  'student',
  'other',
] as const

export type ToolbarIconId = (typeof TOOLBAR_ICONS)[number]

const isToolbarIcon = (value: unknown): value is ToolbarIconId => (TOOLBAR_ICONS as readonly unknown[]).includes(value)

/** Other versions may know icons that this one doesn't. */
export const normalizeToolbarIcon = (icon: unknown): ToolbarIconId => (isToolbarIcon(icon) ? icon : 'star')
