import { useState } from 'react'
import { ColorField } from '@/ui/kit/color-picker/color-field'
import { ColorAlphaInput, ColorInput } from '@/ui/kit/color-picker/color-inputs'
import { ColorPicker } from '@/ui/kit/color-picker/color-picker-state'
import { ColorAlpha, ColorHue } from '@/ui/kit/color-picker/color-sliders'
import { ColorEyeDropper } from '@/ui/kit/color-picker/eye-dropper'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'organisms',
  id: 'color-picker',
  title: 'Color picker',
  words: 'ColorPicker ColorField ColorHue ColorAlpha ColorEyeDropper colour',
}

export default function ColorPickers({ id }: SectionProps) {
  const [color, setColor] = useState('#E11D2E')
  const [alpha, setAlpha] = useState(0.6)
  return (
    <Section title="Color picker" id={id} contentStyle="flex flex-wrap gap-8">
      <ColorPicker.Root
        value={color}
        onValueChange={setColor}
        alpha={alpha}
        onAlphaChange={setAlpha}
        className="w-64 gap-4"
      >
        <div className="h-40">
          <ColorField className="rounded-md" />
        </div>
        <div className="flex items-center gap-3">
          <ColorEyeDropper />
          <ColorHue />
          <ColorInput size="xs" variant="outline" ghost inputSize={8} className="w-20" />
        </div>
        <div className="flex items-center gap-3">
          <ColorAlpha />
          <ColorAlphaInput size="xs" variant="outline" ghost inputSize={4} className="w-14" />
        </div>
      </ColorPicker.Root>
      <div className="text-sm">
        <div className="size-24 rounded-md" style={{ background: color, opacity: alpha }} />
        <p className="mt-2 tabular-nums">
          {color} at {Math.round(alpha * 100)} %
        </p>
      </div>
      <ColorPicker.Root value="#7c55d6" className="w-64">
        <div className="h-40">
          <ColorField disabled className="rounded-md" />
        </div>
      </ColorPicker.Root>
    </Section>
  )
}
