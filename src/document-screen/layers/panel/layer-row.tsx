import { type CSSProperties, memo, type ReactNode } from 'react'
import type { MenuPlace } from '@/canvas/interaction/context-menu/point-menu'
import { type LayerRecord, STATIC_LAYERS } from '@/documents/store/layers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { ACTIVE_ENTRY, type WalkedEntry } from '@/ui/kit/list/use-list-walk'
import { Tooltip } from '@/ui/kit/tooltip'
import { cx } from '@/ui/style/class-names'
import { LayerIcon, layerColor, Stripes } from '../layer-model/layer-look'
import type { LayerRow } from '../layer-model/layer-rows'
import { LayerCheckbox } from './layer-checkbox'
import type { DropPlace } from './layer-drag'

export const ROW_HEIGHT = 36
/** Pixels that each level stands further in */
const INDENT = 20

export interface LayerRowHandlers {
  readonly onToggleExpanded: (layer: LayerRecord) => void
  readonly onToggleVisible: (layer: LayerRecord) => void
  readonly onActivate: (layer: LayerRecord) => void
  readonly onOpenMenu: (layer: LayerRecord, at: MenuPlace) => void
  readonly onEnter: (layerId: string) => void
}

/** The lines that lead from a layer to those below it */
function Branches({ branches }: Pick<LayerRow, 'branches'>) {
  return branches.map((goesOn, level) => {
    const isOwn = level === branches.length - 1
    const left = 18 + level * INDENT
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: each level has its place.
      <span key={level} aria-hidden>
        {(goesOn || isOwn) && (
          <span
            className={cx('absolute -top-px w-px bg-back-400', goesOn ? '-bottom-px' : 'h-[19px]')}
            style={{ left }}
          />
        )}
        {isOwn && <span className="absolute top-[17px] h-px w-2 bg-back-400" style={{ left }} />}
      </span>
    )
  })
}

const INFORMATION: Readonly<Record<string, ReactNode>> = {
  [STATIC_LAYERS.general.id]: (
    <>
      <b>Everyone</b> can see and annotate on this layer. Use it for collaboration, or for consolidating markup made on
      other layers
    </>
  ),
  [STATIC_LAYERS.personal.id]: (
    <>
      Only <b>you</b> can see annotations added on this layer. Use it to draft annotations before making them public, or
      for personal notes
    </>
  ),
}

interface LayerRowViewProps extends LayerRowHandlers, WalkedEntry {
  readonly row: LayerRow
  readonly isActive: boolean
  readonly isHidden: boolean
  readonly isHighlighted: boolean
  readonly isFocusMode: boolean
  /** Nothing is drawn on the document: no layer can be chosen for it. */
  readonly cannotWrite: boolean
  readonly drop: DropPlace['position'] | undefined
}

const DROP_MARKS = {
  before: 'inset-x-0 -top-px h-0.5 bg-primary-500',
  after: 'inset-x-0 -bottom-px h-0.5 bg-primary-500',
  firstChild: 'inset-x-0 -bottom-px h-0.5 bg-primary-500',
  lastChild: 'inset-0 rounded-md border-2 border-primary-500',
} as const

/** The list has the focus, not the buttons of its thousands of rows. */
const NO_STOP = { tabIndex: -1 } as const

interface RowPart {
  readonly layer: LayerRecord
  readonly isActive: boolean
}

/** The colour of the layer on which the user draws */
const ActiveFill = ({ layer, isFocusMode }: { readonly layer: LayerRecord; readonly isFocusMode: boolean }) => (
  <span
    aria-hidden
    className="animate-in fade-in-0 absolute -inset-px overflow-hidden rounded-md border border-(--layer) bg-(--layer)/80 duration-150 light:bg-(--layer)"
    style={{ '--layer': layerColor(layer) } as CSSProperties}
  >
    {isFocusMode && <Stripes />}
  </span>
)

interface ExpandButtonProps extends RowPart, Pick<LayerRowHandlers, 'onToggleExpanded'> {
  readonly isExpanded: boolean
}

const ExpandButton = ({ layer, isActive, isExpanded, onToggleExpanded }: ExpandButtonProps) => (
  <button
    {...NO_STOP}
    type="button"
    aria-label={isExpanded ? `Collapse ${layer.label}` : `Expand ${layer.label}`}
    className={cx('relative ml-1 -mr-2 flex size-5 items-center justify-center', !isActive && 'text-fore-300')}
    onClick={() => onToggleExpanded(layer)}
  >
    <QlIcon
      icon={ICON_DEFINITIONS.chevronDown}
      width={10}
      className={cx('transition-transform duration-150', !isExpanded && '-rotate-90')}
    />
  </button>
)

/** Who sees what is drawn on a layer that every document has */
const Explanation = ({ layer, isActive }: RowPart) => (
  <Tooltip content={INFORMATION[layer.id]} size="sm" contentClassName="w-78 max-w-full font-normal [&_b]:font-semibold">
    <span className={cx('relative mr-1.5', !isActive && 'text-fore-300')}>
      <LayerIcon size={14} />
    </span>
  </Tooltip>
)

const MenuButton = ({ layer, isActive, onOpenMenu }: RowPart & Pick<LayerRowHandlers, 'onOpenMenu'>) => (
  <button
    {...NO_STOP}
    type="button"
    aria-label={`Actions for ${layer.label}`}
    aria-haspopup="menu"
    className={cx(
      'relative flex size-6 shrink-0 items-center justify-center rounded-md',
      isActive
        ? 'hover:bg-white/15'
        : 'text-fore-300 opacity-0 group-hover/row:opacity-100 group-data-active/row:opacity-100 hover:bg-back-300 pointer-coarse:opacity-100',
    )}
    onClick={({ currentTarget }) => {
      const { left, bottom: top } = currentTarget.getBoundingClientRect()
      onOpenMenu(layer, { left, top })
    }}
  >
    <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={14} />
  </button>
)

export const LayerRowView = memo(function LayerRowView({
  row: { layer, depth, hasChildren, isExpanded, branches },
  isActive,
  isHidden,
  isHighlighted,
  isFocusMode,
  cannotWrite,
  drop,
  onToggleExpanded,
  onToggleVisible,
  onActivate,
  onOpenMenu,
  onEnter,
  ...entry
}: LayerRowViewProps) {
  const isPale = isHidden || (isFocusMode && !isActive)
  return (
    <div
      {...entry}
      role="treeitem"
      aria-label={layer.label}
      aria-level={depth + 1}
      aria-expanded={hasChildren ? isExpanded : undefined}
      aria-selected={isActive}
      aria-checked={!isHidden}
      tabIndex={-1}
      className={cx(
        'group/row relative flex items-center rounded-md border border-transparent pr-1 text-sm',
        isActive ? 'font-medium text-white' : 'hover:bg-back-200',
        ACTIVE_ENTRY,
      )}
      style={{ height: ROW_HEIGHT, paddingLeft: 11 + depth * INDENT }}
      onPointerEnter={() => onEnter(layer.id)}
      onContextMenu={(event) => {
        event.preventDefault()
        // A finger that is held takes the layer along.
        if ((event.nativeEvent as PointerEvent).pointerType === 'touch') return
        onOpenMenu(layer, { left: event.clientX, top: event.clientY })
      }}
    >
      {isActive && <ActiveFill layer={layer} isFocusMode={isFocusMode} />}
      <span
        aria-hidden
        className={cx(
          'absolute top-2 left-0 h-5 w-[3px] transition-opacity duration-100 ease-linear',
          isActive ? 'bg-white' : 'bg-[Highlight]',
          isHighlighted ? 'opacity-100' : 'opacity-0 delay-100',
        )}
      />
      <Branches branches={branches} />
      <LayerCheckbox
        {...NO_STOP}
        explanation={isHidden ? 'Show' : 'Hide'}
        aria-label={`Show ${layer.label}`}
        checked={!isHidden}
        className={cx('relative before:absolute before:-inset-2', isActive && 'border-white text-white')}
        onValueChange={() => onToggleVisible(layer)}
      />
      {hasChildren && <ExpandButton {...{ layer, isActive, isExpanded, onToggleExpanded }} />}
      <button
        {...NO_STOP}
        type="button"
        disabled={cannotWrite}
        title={layer.label}
        className={cx(
          'relative h-full min-w-0 flex-1 truncate pl-2.5 text-left',
          layer.id === STATIC_LAYERS.personal.id && 'font-semibold',
          isPale && !isActive && 'text-fore-300',
        )}
        onClick={() => onActivate(layer)}
      >
        {layer.label}
      </button>
      {(layer.isPrivate || layer.isStatic) && <Explanation layer={layer} isActive={isActive} />}
      <MenuButton {...{ layer, isActive, onOpenMenu }} />
      {drop && <span aria-hidden className={cx('pointer-events-none absolute z-1', DROP_MARKS[drop])} />}
    </div>
  )
})
