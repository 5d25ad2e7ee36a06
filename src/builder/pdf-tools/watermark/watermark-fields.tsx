import { useEffect } from 'react'
import { chooseFile } from '@/core/files/choose-file'
import { IMAGE_MIME_LIST, isImageMimeType, withKnownType } from '@/core/files/file-types'
import type { WatermarkRotation } from '@/core/geometry/stamp-placement'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Alert } from '@/ui/kit/alert'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { messageError } from '@/ui/toasts/toasts-slice'
import { useFontVariants } from '../font-fields/font-faces'
import { FontFamilySelect } from '../font-fields/font-family-select'
import { ColorSelect } from '../form-fields/color-select'
import { Field, NumberField, SelectField, TextField } from '../form-fields/fields'
import { NumberCombo } from '../form-fields/number-combo'
import { PositionPicker } from '../form-fields/position-picker'
import type { ToolForm } from '../form-fields/tool-form'
import type { WatermarkValues } from './watermark-values'

const FONT_SIZES = [32, 34, 36, 38, 40, 42, 44, 48, 60, 72, 96, 120, 144]
const OPACITIES = [10, 20, 30, 40, 50, 60, 70, 80, 90, 100]
const SCALES = [25, 50, 75, 100]
const ROTATIONS = [
  { value: 'none', label: 'None' },
  { value: 'diagonal', label: 'Diagonal' },
  { value: 'reverse-diagonal', label: 'Reverse diagonal' },
  { value: 'custom', label: 'Custom' },
]

type FieldsProps = Pick<ToolForm<WatermarkValues>, 'values' | 'errors' | 'set'>

const Opacity = ({ values, set }: Pick<FieldsProps, 'values' | 'set'>) => (
  <NumberCombo
    label="Opacity"
    unit="%"
    value={values.opacity * 100}
    presets={OPACITIES}
    min={10}
    max={100}
    onChange={(percent) => set({ opacity: percent / 100 })}
  />
)

export function TextFields({ values, errors, set }: FieldsProps) {
  const variants = useFontVariants(values.fontFamily)
  const isBoldMissing = !variants.some((variant) => variant === 'bold' || variant === 'boldItalic')
  const isItalicMissing = !variants.some((variant) => variant === 'italic' || variant === 'boldItalic')
  const { bold, italic } = values
  // biome-ignore lint/correctness/useExhaustiveDependencies: another family may lack the chosen face.
  useEffect(() => {
    if ((bold && isBoldMissing) || (italic && isItalicMissing)) {
      set({ bold: bold && !isBoldMissing, italic: italic && !isItalicMissing })
    }
  }, [isBoldMissing, isItalicMissing])
  const missing = 'This font has no such letters.'
  return (
    <>
      <TextField
        label="Text"
        placeholder="e.g. Watermark Sample"
        error={errors.text}
        value={values.text}
        onChange={(text) => set({ text })}
      />
      <Field label="Styling">
        <FontFamilySelect value={values.fontFamily} onChange={(fontFamily) => set({ fontFamily })} />
        <div className="flex items-center gap-2">
          <div className="w-20">
            <NumberCombo
              label="Font size"
              value={values.fontSize}
              presets={FONT_SIZES}
              min={1}
              max={256}
              disabled={values.scaleToPage}
              onChange={(fontSize) => set({ fontSize })}
            />
          </div>
          <IconButton
            label="Bold"
            icon={ICON_DEFINITIONS.formatBold}
            isOn={bold}
            whyNot={isBoldMissing ? missing : undefined}
            onClick={() => set({ bold: !bold })}
          />
          <IconButton
            label="Italic"
            icon={ICON_DEFINITIONS.formatItalic}
            isOn={italic}
            whyNot={isItalicMissing ? missing : undefined}
            onClick={() => set({ italic: !italic })}
          />
          <IconButton
            label="Underline"
            icon={ICON_DEFINITIONS.formatUnderline}
            isOn={values.underline}
            onClick={() => set({ underline: !values.underline })}
          />
        </div>
        <div className="flex items-center justify-between gap-3">
          <ColorSelect value={values.color} onChange={(color) => set({ color })} />
          <div className="w-24">
            <Opacity values={values} set={set} />
          </div>
        </div>
      </Field>
    </>
  )
}

export function ImageFields({ values, errors, set }: FieldsProps) {
  const { imageFile } = values
  async function choose(): Promise<void> {
    const picked = await chooseFile(IMAGE_MIME_LIST.join())
    const file = picked && withKnownType(picked)
    if (file && isImageMimeType(file.type)) set({ imageFile: file })
    else if (file) messageError(`"${file.name}" is no picture.`)
  }
  return (
    <>
      <Field label="Image" error={errors.imageFile}>
        <div className="flex items-center gap-3">
          <span className="min-w-0 flex-1 truncate text-sm text-fore-200">
            {imageFile?.name ?? 'No image selected'}
          </span>
          <Button
            size={null}
            className="h-9 rounded-md border-fore-400 px-3 text-sm pointer-coarse:h-11"
            onClick={choose}
          >
            {imageFile ? 'Change' : 'Upload image'}
          </Button>
        </div>
      </Field>
      <Field label="Opacity" className="w-24">
        <Opacity values={values} set={set} />
      </Field>
    </>
  )
}

interface CheckProps {
  readonly label: string
  readonly value: boolean
  readonly onChange: (value: boolean) => void
}

const Check = ({ label, value, onChange }: CheckProps) => (
  <label className="flex min-h-8 cursor-pointer items-center gap-2.5 text-sm pointer-coarse:min-h-11">
    <Checkbox.Root size="sm" checked={value} onValueChange={onChange} />
    {label}
  </label>
)

export function PlaceFields({ values, errors, set }: FieldsProps) {
  const { rotation, mosaic, placement, scaleToPage, scalePercent } = values
  return (
    <>
      <div className="flex gap-5">
        <Field label="Position">
          <PositionPicker
            hasCenter
            value={values.position}
            disabled={mosaic || rotation !== 'none'}
            onChange={(position) => set({ position })}
          />
        </Field>
        <div className="flex min-w-0 flex-1 flex-col gap-3">
          <SelectField
            label="Rotation"
            value={rotation}
            options={ROTATIONS}
            onChange={(next) => {
              const isTurned = next !== 'none'
              set({ rotation: next as WatermarkRotation, ...(isTurned && { position: 'center-center' }) })
            }}
          />
          {rotation === 'custom' && (
            <NumberField
              name="Custom rotation in degrees"
              error={errors.customRotation}
              value={values.customRotation}
              min={0}
              max={360}
              onChange={(customRotation) => set({ customRotation })}
            />
          )}
          <RadioGroup.Root
            size="xs"
            aria-label="Placement"
            value={placement}
            onValueChange={(next) => set({ placement: next as WatermarkValues['placement'] })}
          >
            <RadioGroup.Item value="above">Above content</RadioGroup.Item>
            <RadioGroup.Item value="below">Below content</RadioGroup.Item>
          </RadioGroup.Root>
        </div>
      </div>
      {placement === 'below' && (
        <Alert level="info">
          The watermark will sit below the PDF text, images and content.
          <br />
          Note: This will not be reflected in the preview.
        </Alert>
      )}
      <div>
        <div className="flex items-center justify-between gap-3">
          <Check label="Scale relative to page" value={scaleToPage} onChange={(next) => set({ scaleToPage: next })} />
          {scaleToPage && (
            <div className="w-24">
              <NumberCombo
                label="Scale"
                unit="%"
                value={scalePercent}
                presets={SCALES}
                min={25}
                max={250}
                onChange={(percent) => set({ scalePercent: percent })}
              />
            </div>
          )}
        </div>
        <Check label="Mosaic effect (tile across page)" value={mosaic} onChange={(next) => set({ mosaic: next })} />
      </div>
    </>
  )
}
