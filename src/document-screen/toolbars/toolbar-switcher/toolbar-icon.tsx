import type { ToolbarIconId } from '@/canvas/toolbox/toolbar-icons'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'

const { favorite, pin, tagEmpty, bookmark, pen, measure, text, shapes, note, users, tools } = ICON_DEFINITIONS

const heart: IconDefinition = {
  name: 'heart',
  viewBox: '0 0 24 24',
  path: 'M19.7 14.24C21.34 12.63 23 10.71 23 8.19A6.05 6.05 0 0 0 16.95 2.14C15.01 2.14 13.65 2.69 12 4.34C10.35 2.69 8.99 2.14 7.05 2.14A6.05 6.05 0 0 0 1 8.19C1 10.72 2.65 12.65 4.3 14.24L12 21.94ZM18.23 13.74L12 19.97L5.77 13.74C4.43 12.45 3.1 10.89 3.1 8.84A4.9 4.9 0 0 1 8 3.95C9.56 3.95 10.66 4.39 12 5.73C13.34 4.39 14.44 3.95 16 3.95A4.9 4.9 0 0 1 20.9 8.84C20.9 10.88 19.56 12.44 18.23 13.74Z',
}

const TOOLBAR_ICON_GLYPHS: Readonly<Record<ToolbarIconId, IconDefinition>> = {
  heart,
  star: favorite,
  pin,
  tag: tagEmpty,
  bookmark,
  pen,
  measure,
  text,
  shapes,
  note,
  construction: tools,
  engineering: ICON_DEFINITIONS.cog,
  education: ICON_DEFINITIONS.academicCap,
  legal: ICON_DEFINITIONS.secured,
  finance: ICON_DEFINITIONS.card,
  realEstate: ICON_DEFINITIONS.home,
  it: ICON_DEFINITIONS.laptop,
  utilities: ICON_DEFINITIONS.toolbox,
  architecture: ICON_DEFINITIONS.drawing,
  team: users,
  student: ICON_DEFINITIONS.academicCapAlt,
  other: ICON_DEFINITIONS.stars,
}

export const ToolbarIcon = ({ icon, width = 14 }: { readonly icon: ToolbarIconId; readonly width?: number }) => (
  <QlIcon icon={TOOLBAR_ICON_GLYPHS[icon]} width={width} className="shrink-0" />
)
