/*
 * Shows sliders, a number field and colour swatches that act on shared state, so moving one
 * control moves its relatives. The picked colour also feeds the track of the opacity slider.
 */
import { useState } from 'react'
import { PALETTES } from '@/annotations/palettes'
import { opacityTrack } from '@/ui/kit/color-picker/color-sliders'
import { ValueField } from '@/ui/kit/input/value-field'
import { Slider } from '@/ui/kit/slider'
import { Swatches } from '@/ui/kit/swatches'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'sliders',
  title: 'Sliders and swatches',
  words: 'Slider Swatches ValueField range thickness opacity colour number',
}

/**
 * Used both as the slider's scale and as the options of the number field, so the two offer the
 * same widths.
 */
const WIDTHS = [1, 2, 5, 10]

export default function Sliders({ id }: SectionProps) {
  // Parsing reads the leading number, so "2.5 pt" gives 2.5. Text without one gives NaN, which
  // becomes undefined, and so does 0.
  const [width, setWidth] = useState(2)
  const [percent, setPercent] = useState(60)
  // Typed as string because the swatches report plain strings. The value may be "none", which is
  // no colour to draw with, so the opacity track then uses a middle grey.
  const [color, setColor] = useState<string>(PALETTES.defaultFill[2])
  // Shared by three sliders. The mixed one sets its own value of 25 after the spread, yet still
  // changes the common width.
  const widths = { label: 'Width', max: 50, scale: WIDTHS, step: 0.5, value: width, onChange: setWidth }
  return (
    <Section title={entry.title} id={id}>
      <Row label="Uneven">
        <Slider {...widths} className="max-w-60" />
        <ValueField
          label="Width in points"
          text={String(width)}
          unit="pt"
          options={WIDTHS}
          parse={(text) => Number.parseFloat(text) || undefined}
          onChange={setWidth}
        />
      </Row>
      <Row label="Values differ">
        <Slider {...widths} isMixed value={25} className="max-w-60" />
      </Row>
      <Row label="Track of its own">
        <Slider
          label="Opacity"
          value={percent}
          onChange={setPercent}
          trackStyle={opacityTrack(color === 'none' ? '#808080' : color)}
          className="max-w-60"
        />
      </Row>
      <Row label="Disabled">
        <Slider {...widths} disabled className="max-w-60" />
      </Row>
      <Row label="Round and square">
        <Swatches label="Color" colors={PALETTES.defaultFill} value={color} onValueChange={setColor} />
        <Swatches label="Color" shape="square" colors={PALETTES.defaultFill} value={color} onValueChange={setColor} />
      </Row>
    </Section>
  )
}
