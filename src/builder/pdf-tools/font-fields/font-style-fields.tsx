import { useEffect } from 'react'
import type { FontVariant } from '@/pdf-worker/contract'
import { ColorSelect } from '../form-fields/color-select'
import { Field, SelectField } from '../form-fields/fields'
import { NumberCombo } from '../form-fields/number-combo'
import { FONT_VARIANTS, useFontVariants } from './font-faces'
import { FontFamilySelect } from './font-family-select'

export interface FontStyle {
  readonly fontFamily: string
  readonly fontVariant: FontVariant
  readonly fontSize: number
  readonly color: string
}

export const DEFAULT_FONT_STYLE: FontStyle = {
  fontFamily: 'Noto Sans',
  fontVariant: 'regular',
  fontSize: 12,
  color: '#000000',
}

const SIZES = [8, 10, 12, 14]

interface FontStyleFieldsProps {
  readonly value: FontStyle
  readonly onChange: (style: Partial<FontStyle>) => void
}

/** How stamped text is written */
export function FontStyleFields({ value, onChange }: FontStyleFieldsProps) {
  const { fontFamily, fontVariant, fontSize, color } = value
  const variants = useFontVariants(fontFamily)
  const isMissing = !variants.includes(fontVariant)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another family may lack the chosen face.
  useEffect(() => {
    if (isMissing) onChange({ fontVariant: 'regular' })
  }, [isMissing])
  return (
    <Field label="Font Style">
      <FontFamilySelect value={fontFamily} onChange={(family) => onChange({ fontFamily: family })} />
      <div className="grid grid-cols-[1fr_72px] gap-3">
        <SelectField
          name="Font Variant Select"
          value={fontVariant}
          options={variants.map((variant) => ({ value: variant, label: FONT_VARIANTS[variant].label }))}
          onChange={(variant) => onChange({ fontVariant: variant as FontVariant })}
        />
        <NumberCombo
          label="Font size"
          value={fontSize}
          presets={SIZES}
          min={1}
          max={999}
          onChange={(size) => onChange({ fontSize: size })}
        />
      </div>
      <ColorSelect value={color} onChange={(next) => onChange({ color: next })} />
    </Field>
  )
}
