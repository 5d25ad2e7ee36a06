import { ClassicButton } from '@/ui/older-kits/button/classic-button'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'button',
  title: 'Button (deprecated)',
  words: 'ClassicButton',
  deprecated: true,
}

const COLORS = [{ primary: true }, { success: true }, { danger: true }] as const
const SIZES = [
  { sm: true, outline: true, primary: true },
  { md: true, plain: true, danger: true },
  { lg: true, outline: true, success: true },
  { xl: true, plain: true, primary: true },
] as const
const keyOf = (props: object) => Object.keys(props).join()

export default function DeprecatedButtons({ id }: SectionProps) {
  return (
    <Section title="Buttons" id={id}>
      <Row label="Base">
        {COLORS.map((color) => (
          <ClassicButton key={keyOf(color)} {...color} text="Button" />
        ))}
        <ClassicButton disabled text="Button" />
      </Row>
      <Row label="Outline">
        {[{}, ...COLORS, { danger: true, disabled: true }].map((color) => (
          <ClassicButton key={keyOf(color)} {...color} md outline noPressedStyle text="Button" />
        ))}
      </Row>
      <Row label="Plain">
        {[{}, ...COLORS, { danger: true, disabled: true }].map((color) => (
          <ClassicButton key={keyOf(color)} {...color} md plain text="Button" />
        ))}
      </Row>
      <Row label="S/M/L/XL">
        {SIZES.map((look) => (
          <ClassicButton key={keyOf(look)} {...look} text="Button" />
        ))}
      </Row>
      <Row label="Loading">
        {SIZES.map((look) => (
          <ClassicButton key={keyOf(look)} {...look} loading text="Button" />
        ))}
      </Row>
    </Section>
  )
}
