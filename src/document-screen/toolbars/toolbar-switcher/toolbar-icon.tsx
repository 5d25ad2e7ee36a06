import type { ToolbarIconId } from '@/canvas/toolbox/toolbar-icons'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'

const { favorite, pin, tagEmpty, bookmark, pen, measure, text, shapes, note, users, tools } = ICON_DEFINITIONS

export const TOOLBAR_ICON_GLYPHS: Readonly<Record<ToolbarIconId, IconDefinition>> = {
  heart: favorite,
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
