import { ClassicTooltip } from '../deprecated/classic-tooltip'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'tooltip',
  title: 'Tooltip (deprecated)',
  words: 'ClassicTooltip',
  deprecated: true,
}

/** From the innermost to the outermost */
const PLACEMENTS = [
  ...['top', 'right', 'bottom', 'left'],
  ...['leftTopLeftTop', 'rightTopRightTop', 'rightBottomRightBottom', 'leftBottomLeftBottom'],
  ...['leftTopLeftBottom', 'rightTopRightBottom', 'rightBottomRightTop', 'leftBottomLeftTop'],
  ...['leftTopRightTop', 'rightTopLeftTop', 'rightBottomLeftTop', 'leftBottomRightBottom'],
  ...['leftTopRightBottom', 'rightTopLeftBottom', 'rightBottomLeftBottom', 'leftBottomRightTop'],
  ...['topCenter', 'centerTop', 'center'],
]

const box = <span className="block rounded-lg border border-shade-300 px-8 py-6 text-sm">Hover me for tips!</span>

export default function DeprecatedTooltips({ id }: SectionProps) {
  return (
    <Section title="Tooltips" id={id} contentStyle="flex justify-center py-32!">
      {PLACEMENTS.reduce((inner, placement, index) => {
        const wait = 200 + 100 * index
        return (
          <ClassicTooltip key={placement} content={placement} placement={placement} delay={wait} leaveDelay={wait}>
            {inner}
          </ClassicTooltip>
        )
      }, box)}
    </Section>
  )
}
