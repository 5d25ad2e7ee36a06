import { useState } from 'react'
import { buildPageNumberTemplate, dateToken, type PageNumberChoice, renderPageTemplate } from '@/core/text/templates'
import type { StampMargins } from '@/pdf-worker/contract'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Input } from '@/ui/kit/input/input'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { messageInfo } from '@/ui/toasts/toasts-slice'
import { fontFileUrl } from '../font-fields/font-faces'
import { DEFAULT_FONT_STYLE, type FontStyle, FontStyleFields } from '../font-fields/font-style-fields'
import { Field, WIDE_INPUT } from '../form-fields/fields'
import { DEFAULT_MARGINS, MarginField } from '../form-fields/margins'
import {
  ALL_PAGES,
  type PageRange,
  PageRangeField,
  pagesInRange,
  toPageRangeText,
  validatePageRange,
} from '../form-fields/page-range'
import { useToolForm } from '../form-fields/tool-form'
import { DEFAULT_PAGE_NUMBER } from '../page-numbering/page-number-fields'
import { type StampTexts, StampTool } from '../stamping/stamp-tool'
import { TextPreview } from '../stamping/text-preview'
import { PageNumberDialog } from './page-number-dialog'

const CELL_LABELS = {
  'top-left': 'Header Left',
  'top-center': 'Header Center',
  'top-right': 'Header Right',
  'bottom-left': 'Footer Left',
  'bottom-center': 'Footer Center',
  'bottom-right': 'Footer Right',
} as const
type CellPosition = keyof typeof CELL_LABELS
type Cells = Readonly<Record<CellPosition, string>>
const POSITIONS = Object.keys(CELL_LABELS) as CellPosition[]

const DATE_FORMATS = ['MM/DD/YYYY', 'DD/MM/YYYY', 'YYYY-MM-DD', 'MMM DD, YYYY']
const DATE_TOKEN = /\{\{\s*date\s*\|[^}]*\}\}/
const PAGE_TOKEN = /\{\{\s*page\s*\|[^}]*\}\}/

interface Values extends FontStyle, StampMargins {
  readonly cells: Cells
  readonly pageRange: PageRange
  readonly dateFormat: string
  /** As it was chosen last */
  readonly pageNumber: PageNumberChoice
}

const DEFAULTS: Values = {
  ...DEFAULT_FONT_STYLE,
  ...DEFAULT_MARGINS,
  cells: Object.fromEntries(POSITIONS.map((position) => [position, ''])) as Cells,
  pageRange: ALL_PAGES,
  dateFormat: 'MM/DD/YYYY',
  pageNumber: DEFAULT_PAGE_NUMBER,
}

const TEXTS: StampTexts = {
  icon: ICON_DEFINITIONS.verticalAlignTop,
  title: 'Add Header & Footer',
  description: 'Insert custom header and footer text on any PDF page',
  actionName: 'add header & footer',
  button: 'Add Header & Footer',
  suffix: 'header-footer',
  run: {
    failedFile: 'Unable to add header/footer to',
    cancelled: 'Header/footer cancelled',
    report: 'Header/footer failed',
  },
  receipt: { title: 'Header & Footer', badge: 'Header & Footer added', documentTitle: 'Quillory-HeaderFooter-01' },
}

interface CellGridProps {
  readonly cells: Cells
  readonly selected: CellPosition
  readonly onSelect: (position: CellPosition) => void
}

/** A small page with its six places for text */
const CellGrid = ({ cells, selected, onSelect }: CellGridProps) => (
  <div className="grid grid-cols-3 overflow-hidden rounded-md border border-fore-400">
    {POSITIONS.map((position) => (
      <Button
        key={position}
        size={null}
        aria-label={`${CELL_LABELS[position]} Button`}
        aria-pressed={position === selected}
        className={cx(
          'h-10 min-w-0 justify-center rounded-none px-1.5 text-xs',
          position.startsWith('bottom') && 'order-2',
          position === selected ? 'bg-primary-500/15 font-semibold' : 'text-fore-200',
        )}
        onClick={() => onSelect(position)}
      >
        <span className="truncate">{cells[position].trim() || '+ Add'}</span>
      </Button>
    ))}
    <span aria-hidden="true" className="order-1 col-span-3 h-9 bg-back-300" />
  </div>
)

const TOKEN_BUTTON = 'h-8 border-fore-400 px-2.5 text-xs pointer-coarse:h-11'

interface DateButtonProps {
  readonly format: string
  readonly onInsert: () => void
  readonly onFormat: (format: string) => void
}

const DateButton = ({ format, onInsert, onFormat }: DateButtonProps) => (
  <div className="flex">
    <Button
      size={null}
      aria-label={`Insert Date Button: ${format}`}
      className={cx(TOKEN_BUTTON, 'rounded-l-md')}
      onClick={onInsert}
    >
      Date: {format}
    </Button>
    <DropdownMenu.Root>
      <DropdownMenu.Button
        size={null}
        aria-label="Date Format Select"
        className={cx(TOKEN_BUTTON, '-ml-px rounded-r-md')}
      >
        <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={8} />
      </DropdownMenu.Button>
      <DropdownMenu.Content>
        {DATE_FORMATS.map((other) => (
          <DropdownMenu.Item key={other} className="min-h-8 pointer-coarse:min-h-11" onSelect={() => onFormat(other)}>
            {other}
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  </div>
)

export function HeaderFooterTool() {
  const form = useToolForm<Values>({
    defaults: DEFAULTS,
    settingsKey: 'pdfTool.headerFooter',
    remembered: [
      ...(Object.keys(DEFAULT_FONT_STYLE) as (keyof FontStyle)[]),
      ...(Object.keys(DEFAULT_MARGINS) as (keyof StampMargins)[]),
      ...(['dateFormat', 'pageNumber'] as const),
    ],
    validate: ({ pageRange }) => ({ pageRange: validatePageRange(pageRange) }),
  })
  const { values, errors, set } = form
  const { cells, dateFormat } = values
  const [selected, setSelected] = useState<CellPosition>('top-center')
  const [isNumbering, setIsNumbering] = useState(false)
  const filled = POSITIONS.filter((position) => cells[position].trim())

  const write = (text: string) => ({ cells: { ...cells, [selected]: text } })
  /** In place of the first one of its kind, else behind the text, as a word of its own */
  const withToken = (token: string, pattern: RegExp) => {
    const text = cells[selected]
    return write(pattern.test(text) ? text.replace(pattern, () => token) : text.replace(/\S$/, '$& ') + token)
  }
  function insertDate(): void {
    const next = withToken(dateToken(dateFormat), DATE_TOKEN)
    if (next.cells[selected] !== cells[selected]) set(next)
    else messageInfo(`Date with format "${dateFormat}" already exists. Please select a different format.`)
  }
  return (
    <StampTool
      texts={TEXTS}
      form={form}
      isReady={filled.length > 0}
      prepare={async ({ cells: _cells, pageRange, dateFormat: _format, pageNumber: _number, ...settings }) => {
        const fontUrl = await fontFileUrl(settings.fontFamily, settings.fontVariant)
        const params = {
          ...settings,
          ...(fontUrl && { fontUrl }),
          cells: filled.map((position) => ({ position, text: cells[position] })),
          pageRangeStr: toPageRangeText(pageRange),
        }
        return (input, sdk) => sdk.createDocumentWithHeaderFooter({ ...input, params })
      }}
      renderOverlay={(index, page, pageCount) => {
        if (!pagesInRange(values.pageRange, pageCount).includes(index + 1)) return null
        const lines = filled.map((position) => {
          const text = renderPageTemplate(cells[position], index + 1, pageCount)
          return { text, position, measuredBy: text }
        })
        return <TextPreview page={page} style={values} margins={values} lines={lines} />
      }}
    >
      <CellGrid cells={cells} selected={selected} onSelect={setSelected} />
      <Field
        label={
          <>
            {CELL_LABELS[selected]}
            {cells[selected] && (
              <Button size={null} className="h-6 rounded px-2 text-xs font-medium" onClick={() => set(write(''))}>
                Clear
              </Button>
            )}
          </>
        }
      >
        <Input
          key={selected}
          {...WIDE_INPUT}
          autoFocus
          aria-label={CELL_LABELS[selected]}
          placeholder="Enter text or add templates below"
          value={cells[selected]}
          onValueChange={(text) => set(write(String(text)))}
        />
        <div className="flex flex-wrap gap-2">
          <Button size={null} className={cx(TOKEN_BUTTON, 'rounded-md')} onClick={() => setIsNumbering(true)}>
            Page Number
          </Button>
          <DateButton
            format={dateFormat}
            onInsert={insertDate}
            onFormat={(format) => set({ ...withToken(dateToken(format), DATE_TOKEN), dateFormat: format })}
          />
        </div>
      </Field>
      <FontStyleFields value={values} onChange={set} />
      <MarginField value={values} onChange={set} />
      <PageRangeField value={values.pageRange} error={errors.pageRange} onChange={(pageRange) => set({ pageRange })} />
      {isNumbering && (
        <PageNumberDialog
          initial={values.pageNumber}
          onClose={() => setIsNumbering(false)}
          onInsert={(pageNumber) => {
            set({ ...withToken(buildPageNumberTemplate(pageNumber), PAGE_TOKEN), pageNumber })
            setIsNumbering(false)
          }}
        />
      )}
    </StampTool>
  )
}
