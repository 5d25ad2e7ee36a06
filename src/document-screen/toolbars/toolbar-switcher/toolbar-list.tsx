import { useEffect, useRef, useState } from 'react'
import {
  favoriteToolbarsStore,
  selectCurrentFavoriteToolbar,
  setCurrentToolbarId,
} from '@/canvas/toolbox/favorite-toolbars'
import type { FavoriteToolbarRecord } from '@/canvas/toolbox/toolbar-records'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { cx } from '@/ui/style/class-names'
import { AddToolbarMenu } from './add-toolbar-menu'
import { ToolbarIcon } from './toolbar-icon'
import { ToolbarMenu } from './toolbar-menu'

export const HEADING = 'flex-1 px-1 text-2xs font-semibold text-fore-300'

export function useToolbars(): readonly FavoriteToolbarRecord[] {
  const { toolbars, toolbarList } = favoriteToolbarsStore.useSelector((state) => state)
  return toolbarList.flatMap((id) => toolbars[id] ?? [])
}

interface ToolbarListProps {
  readonly onEdit: (toolbarId: string | undefined) => void
  readonly onChosen: () => void
}

/** All toolbars of the user's own, to choose one, and to make others */
export function ToolbarList({ onEdit, onChosen }: ToolbarListProps) {
  const toolbars = useToolbars()
  const current = useStoreSelector(selectCurrentFavoriteToolbar)
  return (
    <>
      <header className="flex items-center gap-0.5 border-b border-shade-200 p-1.5">
        <h2 className={HEADING}>Custom toolbars</h2>
        {current && <IconButton label="Edit toolbars" icon={ICON_DEFINITIONS.edit} onClick={() => onEdit(undefined)} />}
        <AddToolbarMenu />
      </header>
      <div className="max-h-[400px] overflow-y-auto p-1.5">
        {toolbars.map((toolbar) => (
          <Row
            key={toolbar.id}
            toolbar={toolbar}
            isCurrent={toolbar.id === current?.id}
            onEdit={() => onEdit(toolbar.id)}
            onChoose={() => {
              onChosen()
              setCurrentToolbarId(toolbar.id)
            }}
          />
        ))}
      </div>
    </>
  )
}

interface RowProps {
  readonly toolbar: FavoriteToolbarRecord
  readonly isCurrent: boolean
  readonly onEdit: () => void
  readonly onChoose: () => void
}

function Row({ toolbar, isCurrent, onEdit, onChoose }: RowProps) {
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const row = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isCurrent) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isCurrent])
  return (
    <ToolbarMenu toolbar={toolbar} onEdit={onEdit} isOpen={isMenuOpen} onOpenChange={setIsMenuOpen}>
      <button
        ref={row}
        type="button"
        aria-current={isCurrent}
        className={cx(
          'flex h-10 w-full items-center gap-3 rounded-md px-2.5 text-sm',
          isCurrent ? 'bg-back-300' : 'text-fore-200 hover:bg-back-200 hover:text-fore-100',
        )}
        onClick={() => !isCurrent && onChoose()}
        onContextMenu={(event) => {
          event.preventDefault()
          setIsMenuOpen(true)
        }}
      >
        <ToolbarIcon icon={toolbar.icon} width={16} />
        <span className="truncate">{toolbar.name}</span>
      </button>
    </ToolbarMenu>
  )
}
