import { Toolbar } from 'radix-ui'
import { type KeyboardEvent, useRef, useState } from 'react'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { defineShortcut, type KeyName, matchesShortcut } from '@/core/keyboard/keys'
import { type KeyCommand, runCommand } from '@/ui/commands/command'
import { CommandItems } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DragAndDrop } from '@/ui/kit/drag/drag-and-drop'
import { DropdownMenu } from '@/ui/kit/menu'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import { MENU_SIDES, type ToolbarPlacement } from './placement'
import { saveToolbarPlacement, selectToolbarPlacement, setToolbarCollapse } from './toolbar-place'
import type { useToolbarDrag } from './use-toolbar-drag'

const placeCommand = (placement: ToolbarPlacement, name: string, key: KeyName): KeyCommand => ({
  id: `toolbar ${placement}`,
  label: `!${name}`,
  shortcuts: [defineShortcut(key, 'alt')],
  isOn: (state) => selectToolbarPlacement(state) === placement,
  run: () => saveToolbarPlacement(placement),
})

/** Whoever doesn't drag moves the toolbar by these. */
const PLACES = [
  placeCommand('top', 'At the top', 'arrowUp'),
  placeCommand('left', 'At the left', 'arrowLeft'),
  placeCommand('right', 'At the right', 'arrowRight'),
  placeCommand('rightDock', 'Docked at the right', 'arrowDown'),
]

interface ToolbarHandleProps extends Pick<ReturnType<typeof useToolbarDrag>, 'start' | 'move' | 'stop'> {
  readonly placement: ToolbarPlacement
  readonly canMove: boolean
}

/** Folds the toolbar by a click, and moves it. */
export function ToolbarHandle({ placement, canMove, start, move, stop }: ToolbarHandleProps) {
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const wasDragged = useRef(false)
  const button = useRef<HTMLButtonElement>(null)
  const side = MENU_SIDES[placement]

  function moveByKey(event: KeyboardEvent) {
    const command = PLACES.find(({ shortcuts }) => shortcuts?.some((key) => matchesShortcut(event.nativeEvent, key)))
    if (!command || !canMove) return
    event.stopPropagation()
    event.preventDefault()
    void runCommand(command, undefined)
  }

  return (
    <DragAndDrop
      lazyStart
      disabled={!canMove}
      className="relative shrink-0"
      onPointerDown={() => {
        wasDragged.current = false
      }}
      onStart={() => {
        wasDragged.current = true
        // What is open beside the toolbar would hang over the places where it can go.
        closeToolMenu()
        start()
      }}
      onMove={(...moved) => wasDragged.current && move(...moved)}
      onStop={stop}
    >
      <Toolbar.Button asChild onKeyDownCapture={moveByKey}>
        <IconButton
          ref={button}
          data-toolbar-item
          data-toolbar-handle
          label={canMove ? 'Drag toolbar' : 'Minimize toolbar'}
          icon={ICON_DEFINITIONS.brandMark}
          side={side}
          className="size-9 text-fore-300"
          onClick={(event) => {
            leaveFocusToPage(event)
            if (wasDragged.current) return
            closeToolMenu()
            setToolbarCollapse('collapsed')
          }}
          onContextMenu={(event) => {
            event.preventDefault()
            setIsMenuOpen(canMove)
          }}
        />
      </Toolbar.Button>
      <DropdownMenu.Root open={isMenuOpen} onOpenChange={setIsMenuOpen}>
        <DropdownMenu.Trigger asChild>
          <span aria-hidden className="pointer-events-none absolute inset-0" />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content
          side={side}
          align="end"
          onCloseAutoFocus={(event) => {
            event.preventDefault()
            button.current?.focus()
          }}
        >
          <CommandItems groups={[PLACES]} context={undefined} />
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </DragAndDrop>
  )
}
