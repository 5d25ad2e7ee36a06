import { pageNumberLabel } from '@/core/text/page-labels'
import type { PageNumberChoice } from '@/core/text/templates'
import type { StampMargins } from '@/pdf-worker/contract'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { fontFileUrl } from '../font-fields/font-faces'
import { DEFAULT_FONT_STYLE, type FontStyle, FontStyleFields } from '../font-fields/font-style-fields'
import { Field } from '../form-fields/fields'
import { DEFAULT_MARGINS, MarginField } from '../form-fields/margins'
import {
  ALL_PAGES,
  type PageRange,
  PageRangeField,
  pagesInRange,
  toPageRangeText,
  validatePageRange,
} from '../form-fields/page-range'
import { PositionPicker } from '../form-fields/position-picker'
import { useToolForm } from '../form-fields/tool-form'
import { type StampTexts, StampTool } from '../stamping/stamp-tool'
import { TextPreview } from '../stamping/text-preview'
import { DEFAULT_PAGE_NUMBER, PageNumberFields, REMEMBERED_NUMBER, validatePageNumber } from './page-number-fields'

interface Values extends PageNumberChoice, FontStyle, StampMargins {
  readonly position: string
  readonly pageRange: PageRange
}

const DEFAULTS: Values = {
  ...DEFAULT_PAGE_NUMBER,
  ...DEFAULT_FONT_STYLE,
  ...DEFAULT_MARGINS,
  position: 'bottom-center',
  pageRange: ALL_PAGES,
}

const TEXTS: StampTexts = {
  icon: ICON_DEFINITIONS.number,
  title: 'Add page numbers',
  description: 'Insert customizable page numbers on any PDF page',
  actionName: 'add page numbers',
  button: 'Add Page Numbers',
  suffix: 'numbered',
  run: {
    failedFile: 'Unable to add page numbers to',
    cancelled: 'Page numbering cancelled',
    report: 'Page numbering failed',
  },
  receipt: {
    title: 'Page numbering complete',
    badge: 'Page numbered',
    documentTitle: 'Quillory-PageNumbered-01',
  },
}

/** The format's name, or the text that the user has typed for one */
const formatOf = ({ numberStyle, prefix, customPrefix }: PageNumberChoice): string => {
  if (numberStyle === 'bates') return 'none'
  return prefix === 'custom' ? customPrefix || '{n}' : prefix
}

export function PageNumberingTool() {
  const form = useToolForm<Values>({
    defaults: DEFAULTS,
    settingsKey: 'pdfTool.pageNumbering',
    remembered: [
      ...REMEMBERED_NUMBER,
      ...(Object.keys(DEFAULT_FONT_STYLE) as (keyof FontStyle)[]),
      ...(Object.keys(DEFAULT_MARGINS) as (keyof StampMargins)[]),
      'position',
    ],
    validate: (values) => ({ ...validatePageNumber(values), pageRange: validatePageRange(values.pageRange) }),
  })
  const { values, errors, set } = form
  return (
    <StampTool
      texts={TEXTS}
      form={form}
      prepare={async ({ pageRange, customPrefix: _custom, ...settings }) => {
        const isBates = settings.numberStyle === 'bates'
        const fontUrl = await fontFileUrl(settings.fontFamily, settings.fontVariant)
        const params = {
          ...settings,
          ...(fontUrl && { fontUrl }),
          prefix: formatOf(values),
          startAt: isBates ? Number(settings.batesStartNumber) || 0 : settings.startAt,
          pageRangeStr: toPageRangeText(pageRange),
        }
        return (input, sdk) => sdk.createDocumentWithPageNumbers({ ...input, params })
      }}
      renderOverlay={(index, page, pageCount) => {
        const place = pagesInRange(values.pageRange, pageCount).indexOf(index + 1)
        if (place < 0) return null
        const label = (at: number) => pageNumberLabel({ ...values, prefix: formatOf(values) }, at, pageCount)
        const line = { text: label(place), position: values.position, measuredBy: label(0) }
        return <TextPreview page={page} style={values} margins={values} lines={[line]} />
      }}
    >
      <PageRangeField value={values.pageRange} error={errors.pageRange} onChange={(pageRange) => set({ pageRange })} />
      <PageNumberFields value={values} errors={errors} onChange={set} />
      <FontStyleFields value={values} onChange={set} />
      <div className="flex gap-5">
        <Field label="Position">
          <PositionPicker value={values.position} onChange={(position) => set({ position })} />
        </Field>
        <div className="flex-1">
          <MarginField value={values} onChange={set} />
        </div>
      </div>
    </StampTool>
  )
}
