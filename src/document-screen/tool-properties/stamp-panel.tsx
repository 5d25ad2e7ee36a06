/*
 * Shows the user's own stamps above the presets and lets one be picked for the tool. Own stamps
 * come from the store, fetched if they aren't there yet. A tile press either writes `stampId` to
 * the tool and closes the tool menu, or, while choosing for deletion, toggles the stamp in a local
 * selection. Deleting goes through a confirmation to `deleteStamps`, whose result decides whether
 * that selection is cleared. The list itself isn't changed here: the panel follows what the store
 * holds.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { STAMP_PRESETS } from '@/annotations/stamp-presets'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { AnnotationPreview } from '@/canvas/renderers/annotation-preview'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { canvasStampsDelete, canvasStampsFetch, type StampEntry, stampForTool } from '@/canvas/toolbox/stamps'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { useSetState } from '@/core/hooks/state'
import { useStoreSelector } from '@/core/store/access'
import { pluralize } from '@/core/values/text'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Loading } from '@/ui/kit/loading'
import { PopConfirm } from '@/ui/kit/popover'
import { PropertyPanelBase, PropertySection } from '@/ui/kit/property-panel'
import { Tooltip, TooltipGroup } from '@/ui/kit/tooltip'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { forgetMessage, messageError, messageSuccess } from '@/ui/toasts/toasts-slice'

interface StampTileProps {
  readonly stamp: StampEntry
  /**
   * Whether this is the tool's current stamp. It has no effect on the tile's look while
   * `isSelected` is given.
   */
  readonly isActive: boolean
  /** While stamps are being chosen for deletion */
  readonly isSelected?: boolean | undefined
  readonly disabled?: boolean
  readonly onClick: () => void
}

/** What a stamp says is its name. */
const wordsOf = ({ annotation }: StampEntry) =>
  annotation.childAnnotations
    .map(({ content }) => content?.trim())
    .filter(Boolean)
    .join(' ')

/**
 * `isSelected` has three states. Undefined means an ordinary tile, whose border and pressed state
 * follow `isActive`. True or false means that stamps are being chosen: a tick box appears and the
 * current stamp is no longer marked. That is why the fallback is `??`, as `||` would let the
 * current stamp look chosen when it isn't.
 */
function StampTile({ stamp, isActive, isSelected, disabled = false, onClick }: StampTileProps) {
  // Child texts are trimmed and joined, and empty ones dropped: " PAID ", undefined and "in full"
  // give "PAID in full". A stamp without words gives an empty string, so its button is called
  // "Stamp" instead.
  const words = wordsOf(stamp)
  return (
    <Tooltip content={words} size="xs">
      <Button
        size={null}
        aria-label={words || 'Stamp'}
        aria-pressed={isSelected ?? isActive}
        disabled={disabled}
        onClick={onClick}
        className={cx(
          'relative h-15 min-w-0 justify-center rounded-lg border-2 bg-white hover:bg-white',
          (isSelected ?? isActive) ? 'border-ink-400' : 'border-fore-500',
        )}
      >
        <AnnotationPreview annotation={stamp.annotation} width={100} height={50} center />
        {isSelected !== undefined && (
          <span
            aria-hidden
            className="absolute top-1 right-1 flex size-3.5 items-center justify-center rounded-xs bg-back-100 text-fore-100"
          >
            {isSelected && <QlIcon icon={ICON_DEFINITIONS.check} width={10} />}
          </span>
        )}
      </Button>
    </Tooltip>
  )
}

/** Two in a row are as large as their words need to be read. */
const Tiles = ({ children }: { readonly children: ReactNode }) => (
  <TooltipGroup>
    <div className="grid grid-cols-2 gap-1.5">{children}</div>
  </TooltipGroup>
)

/** The stamps that the user has saved. Without a connection they may be missing, which is said once. */
function useSavedStamps() {
  // Undefined means that no list has arrived yet, while an empty list means that the user has no
  // stamps. The panel shows different things for the two, so they must stay distinct.
  const ids = useStoreSelector(({ canvasStampsList }) => canvasStampsList)
  const table = useStoreSelector(({ canvasStampsCollection }) => canvasStampsCollection)
  const [isUnreachable, setIsUnreachable] = useState(false)
  const isMissing = ids === undefined
  // Depends on the flag, not on the list, so changes to a loaded list fetch nothing. A failed
  // fetch isn't repeated while the panel stays mounted, unless the list arrives and goes missing
  // again.
  useEffect(() => {
    if (isMissing) canvasStampsFetch().catch(() => setIsUnreachable(true))
  }, [isMissing])
  // The ids give the order and the table gives the stamps. An id without an entry becomes an empty
  // array, which `flatMap` drops, so no tile is rendered from undefined.
  return { stamps: ids?.flatMap((id) => table?.[id] ?? []), isUnreachable }
}

/**
 * Shared id of the failure message, so that a later success can take that message away.
 */
const DELETE_FAILED = 'delete stamps'

/**
 * Turns a failed deletion into a message and `false` instead of a rejection, so the caller needs
 * no catch of its own and can tell whether to keep its selection.
 */
async function deleteStamps(ids: readonly string[]): Promise<boolean> {
  const what = `${ids.length} ${pluralize('stamp', ids.length)}`
  try {
    await canvasStampsDelete(ids)
    forgetMessage(DELETE_FAILED)
    messageSuccess(`${what} deleted`)
    return true
  } catch {
    messageError(`${what} could not be deleted. Try again when you are online.`, { messageId: DELETE_FAILED })
    return false
  }
}

/**
 * Built once at load, as the presets don't depend on the user or the tool.
 */
const PRESETS = Object.values(STAMP_PRESETS)

/** Which stamp the tool places */
export function StampPropertyPanel({ tool }: { readonly tool: ToolDefinition }) {
  const { stamps, isUnreachable } = useSavedStamps()
  // Compared with the tiles of both sections, so the current stamp is marked whether it is an own
  // one or a preset.
  const activeId = useStoreSelector((state) => stampForTool(state, tool)?.id)
  const [isSelecting, setIsSelecting] = useState(false)
  const [selection, setSelection] = useSetState<string>()
  // An array for counting and deleting. Presets are dimmed as soon as choosing starts, but
  // disabled only when this has at least one id, which is also when the delete bar appears.
  const chosen = [...selection]
  function choose(stampId: string): void {
    canvasToolUpdate(tool, { stampId })
    // The next press on a page places it, and doesn't only close this panel.
    closeToolMenu()
  }
  // Clears the selection in both directions: "Done" drops what was chosen, and the next "Select"
  // starts from nothing. Otherwise the delete bar, which looks at the selection alone, would stay
  // after choosing has ended.
  function switchMode() {
    setIsSelecting(!isSelecting)
    setSelection.clear()
  }
  // Whichever window has deleted the last one: there is nothing left to choose from.
  if (isSelecting && stamps?.length === 0) switchMode()
  const count = `${chosen.length} ${pluralize('stamp', chosen.length)}`

  // Undefined or false while the list is missing or empty, and React renders neither, so there is
  // no button without stamps to choose from.
  const selectButton = stamps && stamps.length > 0 && (
    <Button size="xs" onClick={switchMode}>
      {isSelecting ? 'Done' : 'Select'}
    </Button>
  )
  return (
    <PropertyPanelBase>
      <PropertySection label={translate('canvas.toolProp.stamp.custom')} actions={selectButton}>
        {stamps?.length === 0 && (
          <p className="text-center text-xs text-fore-200">Select annotations to save as a custom stamp</p>
        )}
        {!stamps && isUnreachable && (
          <p className="text-center text-xs text-fore-200">Your own stamps show when you are online and signed in.</p>
        )}
        {!stamps && !isUnreachable && <Loading className="mx-auto" />}
        {stamps && stamps.length > 0 && (
          <Tiles>
            {stamps.map((stamp) => (
              <StampTile
                key={stamp.id}
                stamp={stamp}
                isActive={stamp.id === activeId}
                isSelected={isSelecting ? selection.has(stamp.id) : undefined}
                onClick={() => (isSelecting ? setSelection.toggle(stamp.id) : choose(stamp.id))}
              />
            ))}
          </Tiles>
        )}
        <p className="text-xs text-fore-200">
          When creating stamps, type <b>{'{{'}</b> in text boxes to insert dynamic tokens (like date and name).
        </p>
      </PropertySection>
      <PropertySection
        label={translate('canvas.toolProp.stamp.preset')}
        className={isSelecting ? 'opacity-30' : undefined}
      >
        <Tiles>
          {PRESETS.map((stamp) => (
            <StampTile
              key={stamp.id}
              stamp={stamp}
              isActive={stamp.id === activeId}
              disabled={chosen.length > 0}
              onClick={() => choose(stamp.id)}
            />
          ))}
        </Tiles>
      </PropertySection>
      {chosen.length > 0 && (
        <div className="sticky bottom-0 flex h-10 items-center justify-center border-t border-fore-500 bg-back-100">
          <PopConfirm
            title={`Are you sure you want to delete ${chosen.length} stamps?`}
            description="This cannot be undone"
            confirmText={`Delete ${count}`}
            cancelText={translate('actions.cancel')}
            onConfirm={async () => {
              // After a failure the selection stays, so the same stamps can be tried again. After
              // a success choosing goes on with nothing selected, until the list is empty and the
              // check during render ends it.
              if (await deleteStamps(chosen)) setSelection.clear()
            }}
          >
            <Button size="sm" color="danger">
              <QlIcon icon={ICON_DEFINITIONS.trash} />
              Delete
            </Button>
          </PopConfirm>
        </div>
      )}
    </PropertyPanelBase>
  )
}
