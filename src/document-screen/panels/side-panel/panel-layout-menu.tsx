import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { DropdownMenu } from '@/ui/kit/menu'
import { getEditorTranslation, interpolateMessage } from '@/ui/messages/lookup'
import { canvasPanelLayoutStore } from '../panel-layout'
import { SLOT_POSITION_LABELS, SPLIT_POSITION_LABELS } from '../panel-registry'
import { movePanel, splitWith, usePanelPlace } from './panel-actions'
import { PanelHeaderButton } from './panel-header-button'

type Move = ReturnType<typeof usePanelPlace>['moves'][number]

const placeName = ({ to, ...move }: Move): string =>
  getEditorTranslation(
    'splitPosition' in move ? SPLIT_POSITION_LABELS[to][move.splitPosition] : SLOT_POSITION_LABELS[to],
  )

/** Moves the panel to another side, or puts another one beside it. */
export function PanelLayoutMenu({ panelKey }: { readonly panelKey: string }) {
  const { slot, moves, others, isSplit } = usePanelPlace(panelKey)
  const [onlyMove] = moves
  const canSplit = !isSplit && others.length > 0
  if (!onlyMove && !canSplit && !isSplit) return null
  const move = (to: Move) => movePanel({ panelKey, from: slot, ...to })
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <PanelHeaderButton label="Panel settings" icon={ICON_DEFINITIONS.moreHoriz} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        {onlyMove && moves.length === 1 && (
          <DropdownMenu.Item onSelect={() => move(onlyMove)}>
            <span>
              {interpolateMessage(getEditorTranslation('canvas.panelLayout.moveTo'), { slot: placeName(onlyMove) })}
            </span>
          </DropdownMenu.Item>
        )}
        {moves.length > 1 && (
          <Submenu
            label={getEditorTranslation('canvas.panelLayout.move.label')}
            items={moves.map((to) => ({ label: placeName(to), choose: () => move(to) }))}
          />
        )}
        {canSplit && (
          <Submenu
            label="Split with"
            items={others.map(({ id, label }) => ({ label, choose: () => splitWith(slot, id) }))}
          />
        )}
        {isSplit && (
          <DropdownMenu.Item onSelect={() => canvasPanelLayoutStore.unsplitSlot({ slot })}>Unsplit</DropdownMenu.Item>
        )}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}

interface SubmenuProps {
  readonly label: string
  readonly items: readonly { readonly label: string; readonly choose: () => void }[]
}

function Submenu({ label, items }: SubmenuProps) {
  return (
    <DropdownMenu.Sub>
      <DropdownMenu.SubTrigger>{label}</DropdownMenu.SubTrigger>
      <DropdownMenu.SubContent>
        {items.map((item) => (
          <DropdownMenu.Item key={item.label} onSelect={item.choose}>
            {item.label}
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.SubContent>
    </DropdownMenu.Sub>
  )
}
