import { PALETTES } from '@/annotations/palettes'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'colours',
  title: 'Colours (deprecated)',
  words: 'palettes',
  deprecated: true,
}

function Swatch({ color }: { color: string }) {
  return (
    <figure className="flex w-14 flex-col items-center gap-1">
      <div
        className="size-8 rounded-full border border-shade-300 forced-color-adjust-none"
        style={{ background: color }}
      />
      <figcaption className="text-3xs">{color}</figcaption>
    </figure>
  )
}

export default function DeprecatedColors({ id }: SectionProps) {
  return (
    <Section title="Colors" id={id}>
      {Object.entries(PALETTES).map(([name, colors]) => (
        <Row key={name} label={name}>
          {colors.map((color) => (
            <Swatch key={color} color={color} />
          ))}
        </Row>
      ))}
    </Section>
  )
}
