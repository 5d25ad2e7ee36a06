import { useRef, useState } from 'react'
import { DEFAULT_USER_SETTINGS, getUserSettingsWithDefault } from '@/account/settings'
import { updateUserSettingsAction } from '@/account/settings-changes'
import { useViewport, useViewportEvent } from '@/canvas/viewport/viewport-context'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { type DocumentKey, isBookDocumentKey, isMultiBookDocumentKey } from '@/core/values/document-keys'
import { clamp } from '@/core/values/numbers'
import { shallowEqualObjects } from '@/core/values/records'
import { getViewSetting, updateActiveTab, type ViewSettings } from '@/documents/store/tabs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { UncontrolledWhenFocusedInput } from '@/ui/kit/input/input'
import { translate } from '@/ui/messages/lookup'
import { LayoutPicture } from './layout-picture'
import { ButtonGroup, ButtonGroupItem, CheckboxItem, DiffersFromDefaultDot, OptionRow } from './option-group'

const KEYS = ['pageFit', 'pageLayout', 'continuousMode', 'horizontalLayout', 'pageLayoutGridColumns'] as const

const selectView = (state: RootState) =>
  Object.fromEntries(KEYS.map((key) => [key, getViewSetting(key)(state)])) as unknown as ViewSettings

/** Text and number mean the same number of columns. */
const isSame = (a: unknown, b: unknown): boolean => String(a) === String(b)

const MOST_COLUMNS = 20

interface SectionProps {
  readonly view: ViewSettings
  /** With which the user's documents open */
  readonly defaults: ViewSettings
  /** A drawing shows one page at a time. */
  readonly isDrawing: boolean
  readonly isMultiDocument: boolean
  /** The page in view stays there. */
  readonly change: (fields: Partial<ViewSettings>) => void
}

const LAYOUTS = [
  ['single', 'canvas.layout.singlePage'],
  ['double', 'canvas.layout.doublePage'],
  ['cover', 'canvas.layout.coverPage'],
  ['grid', 'canvas.layout.grid'],
] as const

function Layout({ view, defaults, isDrawing, isMultiDocument, change }: SectionProps) {
  const layout = isDrawing ? 'single' : view.pageLayout
  return (
    <>
      <ButtonGroup>
        {LAYOUTS.map(
          ([name, label]) =>
            !(name === 'cover' && isMultiDocument) && (
              <ButtonGroupItem
                key={name}
                t={label}
                icon={<LayoutPicture name={name} />}
                isActive={layout === name}
                isDefault={defaults.pageLayout === name}
                disabled={isDrawing && name !== 'single'}
                onClick={() => change({ pageLayout: name })}
              />
            ),
        )}
      </ButtonGroup>
      <GridSize {...{ view, defaults, isDrawing, isMultiDocument, change }} />
    </>
  )
}

function GridSize({ view, defaults, isDrawing, change }: SectionProps) {
  const { pageLayoutGridColumns: columns, pageLayout, horizontalLayout } = view
  const viewport = useViewport()
  const field = useRef<HTMLInputElement>(null)
  const countShown = () => viewport?.scene?.columns ?? 1
  const [shown, setShown] = useState(countShown)
  useViewportEvent(viewport, 'onSceneChangeEvent', () => setShown(countShown()))
  const isAuto = columns === 'auto'
  const setAuto = (isOn: boolean) => {
    change({ pageLayoutGridColumns: isOn ? 'auto' : shown })
    if (!isOn) setTimeout(() => field.current?.select())
  }
  return (
    <div
      className={`flex min-h-control flex-wrap items-center gap-2 ${pageLayout === 'grid' && !isDrawing ? '' : 'opacity-50'}`}
    >
      <label className="flex flex-1 items-center gap-2">
        Grid {horizontalLayout ? 'rows' : 'columns'}
        {!isSame(columns, defaults.pageLayoutGridColumns) && <DiffersFromDefaultDot />}
        <UncontrolledWhenFocusedInput
          ref={field}
          name="customColumns"
          type="number"
          step={1}
          min={1}
          max={MOST_COLUMNS}
          value={isAuto ? shown : columns}
          disabled={isDrawing}
          className="without-input-arrows h-7 w-14 rounded-sm border border-fore-500 text-center text-xs tabular-nums"
          onValueChange={(text) =>
            change({ pageLayout: 'grid', pageLayoutGridColumns: clamp(Math.round(Number(text)) || 1, 1, MOST_COLUMNS) })
          }
        />
      </label>
      <label className="flex items-center gap-2">
        Auto
        <Switch size="sm" checked={isAuto} disabled={isDrawing} onValueChange={setAuto} />
      </label>
    </div>
  )
}

const FITS = [
  ['page', 'canvas.fitToPage', ICON_DEFINITIONS.page, ''],
  ['width', 'canvas.fitToWidth', ICON_DEFINITIONS.fitToLength, ''],
  ['height', 'canvas.fitToHeight', ICON_DEFINITIONS.fitToLength, 'rotate-90'],
] as const

const Fit = ({ view, defaults, change }: SectionProps) => (
  <ButtonGroup>
    {FITS.map(([name, label, icon, turn]) => (
      <ButtonGroupItem
        key={name}
        t={label}
        icon={<QlIcon icon={icon} width={16} className={turn} />}
        isActive={view.pageFit === name}
        isDefault={defaults.pageFit === name}
        onClick={() => change({ pageFit: name })}
      />
    ))}
  </ButtonGroup>
)

function ContinuousMode({ view, defaults, isDrawing, isMultiDocument }: SectionProps) {
  const viewport = useViewport()
  const isFixed = view.pageLayout === 'grid' || isMultiDocument
  const isOn = isFixed || view.continuousMode
  return (
    <CheckboxItem
      icon={ICON_DEFINITIONS.pageContinuous}
      title={translate('canvas.continuousMode')}
      label={translate('canvas.continuousMode.toggle')}
      value={isOn}
      isModified={view.continuousMode !== defaults.continuousMode}
      disabled={isFixed || isDrawing}
      onValueChange={() => {
        viewport?.viewer.updateContinuousPage()
        updateActiveTab({ continuousMode: !isOn })
      }}
    />
  )
}

const DIRECTIONS = [
  { label: 'Vertical', isHorizontal: false, icon: ICON_DEFINITIONS.arrowDown, turn: '' },
  { label: 'Horizontal', isHorizontal: true, icon: ICON_DEFINITIONS.arrowDown, turn: '-rotate-90' },
]

const HorizontalLayout = ({ view, defaults, isDrawing, change }: SectionProps) => (
  <OptionRow
    icon={ICON_DEFINITIONS.swap}
    title={translate('canvas.horizontalLayout')}
    isModified={view.horizontalLayout !== defaults.horizontalLayout}
    disabled={isDrawing}
  >
    <span className="flex gap-0.5 rounded-md border border-fore-500 p-0.5" inert={isDrawing}>
      {DIRECTIONS.map(({ label, isHorizontal, icon, turn }) => (
        <IconButton
          key={label}
          label={label}
          isOn={view.horizontalLayout === isHorizontal}
          className="size-6 rounded-sm pointer-coarse:size-8"
          onClick={() => change({ horizontalLayout: isHorizontal })}
        >
          <QlIcon icon={icon} width={12} className={turn} />
        </IconButton>
      ))}
    </span>
  </OptionRow>
)

interface PageViewSettingsProps {
  readonly documentKey: DocumentKey
}

/** How the pages of the document in this tab are laid out */
export function PageViewSettings({ documentKey }: PageViewSettingsProps) {
  const viewport = useViewport()
  const view = useStoreSelector(selectView, shallowEqualObjects)
  const defaults: ViewSettings = { ...DEFAULT_USER_SETTINGS, ...useStoreSelector(getUserSettingsWithDefault) }
  const isMultiDocument = isMultiBookDocumentKey(documentKey)
  const change = (fields: Partial<ViewSettings>) => {
    const page = viewport?.viewer.getCurrentPage()
    updateActiveTab(fields)
    // Once the pages lie in their new places
    if (page !== undefined) setTimeout(() => viewport?.viewer.go(page))
  }
  const section: SectionProps = {
    view,
    defaults,
    isDrawing: isBookDocumentKey(documentKey) && documentKey.kind === 'drawing' && !isMultiDocument,
    isMultiDocument,
    change,
  }
  const isModified = KEYS.some((key) => !isSame(view[key], defaults[key]))
  return (
    <div className="flex w-[286px] max-w-full flex-col gap-3 p-4 text-xs">
      <h3 className="text-sm font-semibold">{translate('canvas.pageSettings')}</h3>
      <Layout {...section} />
      <Fit {...section} />
      <ContinuousMode {...section} />
      <HorizontalLayout {...section} />
      <div className="flex flex-col items-center gap-1.5 pt-1 text-2xs text-fore-200">
        <Button
          cta
          shape="pill"
          size="sm"
          {...(isModified ? { primary: true, plain: true } : { outline: true, ghost: true, color: 'muted' })}
          onClick={() => isModified && void dispatch(updateUserSettingsAction(view))}
        >
          {translate('canvas.pageSettings.setAsDefaults.cta')}
        </Button>
        {translate('canvas.pageSettings.setAsDefaults.line')}
      </div>
    </div>
  )
}
