import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { validateRequired } from '@/ui/kit/form/validators'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { fontFileUrl } from '../font-fields/font-faces'
import { PageRangeField, pagesInRange, toPageRangeText, validatePageRange } from '../form-fields/page-range'
import { useToolForm, validateWholeNumber } from '../form-fields/tool-form'
import { type StampTexts, StampTool } from '../stamping/stamp-tool'
import { ImageFields, PlaceFields, TextFields } from './watermark-fields'
import { useShownImage, WatermarkPreview } from './watermark-preview'
import { variantOf, WATERMARK_DEFAULTS, type WatermarkValues } from './watermark-values'

const TEXTS: StampTexts = {
  icon: ICON_DEFINITIONS.stamp,
  title: 'Add Watermark to Document',
  description: 'Secure and brand your PDF documents by adding transparent text overlays',
  actionName: 'add watermark',
  button: 'Add Watermark',
  suffix: 'watermarked',
  run: {
    failedFile: 'Unable to add watermark to',
    cancelled: 'Watermark cancelled',
    report: 'Watermark failed',
  },
  receipt: { title: 'Watermark complete', badge: 'Watermark', documentTitle: 'Quillory-Watermarked-01' },
}

const validate = ({ mode, text, imageFile, rotation, customRotation, pageRange }: WatermarkValues) => ({
  text: (mode === 'text' && validateRequired(text)) || undefined,
  imageFile: (mode === 'image' && validateRequired(imageFile)) || undefined,
  customRotation: rotation === 'custom' ? validateWholeNumber(customRotation, 0, 360) : undefined,
  pageRange: validatePageRange(pageRange),
})

export function WatermarkTool() {
  const { text: _text, imageFile: _image, pageRange: _range, ...kept } = WATERMARK_DEFAULTS
  const form = useToolForm<WatermarkValues>({
    defaults: WATERMARK_DEFAULTS,
    settingsKey: 'pdfTool.watermark',
    remembered: Object.keys(kept) as (keyof typeof kept)[],
    validate,
  })
  const { values, errors, set } = form
  const image = useShownImage(values.imageFile)
  const fields = { values, errors, set }
  return (
    <StampTool
      texts={TEXTS}
      form={form}
      prepare={async ({ mode, text, imageFile, pageRange, scaleToPage, scalePercent, ...settings }) => {
        const fontVariant = variantOf(settings)
        const fontUrl = await fontFileUrl(settings.fontFamily, fontVariant)
        const params = {
          ...settings,
          ...(fontUrl && { fontUrl }),
          ...(mode === 'image' ? { imageFile } : { text }),
          fontVariant,
          scalePercent: scaleToPage ? scalePercent : null,
          pageRangeStr: toPageRangeText(pageRange),
        }
        return (input, sdk) => sdk.createDocumentWithWatermark({ ...input, params })
      }}
      renderOverlay={(index, page, pageCount) =>
        pagesInRange(values.pageRange, pageCount).includes(index + 1) && (
          <WatermarkPreview page={page} values={values} image={image} />
        )
      }
    >
      <RadioGroup.Root
        size="sm"
        aria-label="Kind of watermark"
        className="w-full"
        value={values.mode}
        onValueChange={(mode) => set({ mode: mode as WatermarkValues['mode'] })}
      >
        <RadioGroup.Item value="text">Text</RadioGroup.Item>
        <RadioGroup.Item value="image">Image</RadioGroup.Item>
      </RadioGroup.Root>
      {values.mode === 'text' ? <TextFields {...fields} /> : <ImageFields {...fields} />}
      <PlaceFields {...fields} />
      <PageRangeField value={values.pageRange} error={errors.pageRange} onChange={(pageRange) => set({ pageRange })} />
    </StampTool>
  )
}
