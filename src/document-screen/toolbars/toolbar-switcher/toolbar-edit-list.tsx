import { useEffect, useRef, useState } from 'react'
import { selectCurrentFavoriteToolbar } from '@/canvas/toolbox/favorite-toolbars'
import { TOOLBAR_ICONS } from '@/canvas/toolbox/toolbar-icons'
import type { FavoriteToolbarRecord } from '@/canvas/toolbox/toolbar-records'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Input } from '@/ui/kit/input/input'
import { Popover } from '@/ui/kit/popover'
import { cx } from '@/ui/style/class-names'
import { renameToolbar } from './toolbar-actions'
import { ToolbarIcon } from './toolbar-icon'
import { HEADING, useToolbars } from './toolbar-list'
import { ToolbarMenu } from './toolbar-menu'

type Edits = Readonly<Record<string, Pick<FavoriteToolbarRecord, 'name' | 'icon'>>>

interface ToolbarEditListProps {
  /** Whose name is edited first */
  readonly focusId: string | undefined
  readonly onClose: () => void
}

/** Names and icons of all toolbars. They change together, when the user is done. */
export function ToolbarEditList({ focusId, onClose }: ToolbarEditListProps) {
  const toolbars = useToolbars()
  const current = useStoreSelector(selectCurrentFavoriteToolbar)
  const [edits, setEdits] = useState<Edits>({})
  function save() {
    onClose()
    for (const toolbar of toolbars) {
      const edited = { ...toolbar, ...edits[toolbar.id] }
      if (edited.name !== toolbar.name || edited.icon !== toolbar.icon) void renameToolbar(edited)
    }
  }
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        save()
      }}
    >
      <header className="flex items-center gap-0.5 border-b border-shade-200 p-1.5">
        <h2 className={HEADING}>Edit mode</h2>
        <IconButton type="submit" label="Done" icon={ICON_DEFINITIONS.check} />
        <IconButton label="Cancel" icon={ICON_DEFINITIONS.close} onClick={onClose} />
      </header>
      <div className="max-h-[400px] overflow-y-auto p-1.5">
        {toolbars.map((toolbar) => (
          <EditableToolbar
            key={toolbar.id}
            toolbar={{ ...toolbar, ...edits[toolbar.id] }}
            hasFocus={toolbar.id === (focusId ?? current?.id)}
            onChange={({ id, name, icon }) => setEdits({ ...edits, [id]: { name, icon } })}
          />
        ))}
      </div>
    </form>
  )
}

interface EditableToolbarProps {
  readonly toolbar: FavoriteToolbarRecord
  readonly hasFocus: boolean
  readonly onChange: (toolbar: FavoriteToolbarRecord) => void
}

function EditableToolbar({ toolbar, hasFocus, onChange }: EditableToolbarProps) {
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (hasFocus) field.current?.select()
  }, [hasFocus])
  return (
    <ToolbarMenu toolbar={toolbar} isOpen={isMenuOpen} onOpenChange={setIsMenuOpen}>
      <div className="flex h-10 items-center gap-1">
        <IconChooser toolbar={toolbar} onChange={onChange} />
        <Input
          ref={field}
          name="name"
          size="sm"
          variant="outline"
          className="min-w-0 flex-1 text-sm"
          aria-label="Toolbar name"
          placeholder="Toolbar name"
          value={toolbar.name}
          onValueChange={(name) => onChange({ ...toolbar, name })}
        />
        <IconButton label="More" icon={ICON_DEFINITIONS.moreHoriz} onClick={() => setIsMenuOpen(true)} />
      </div>
    </ToolbarMenu>
  )
}

function IconChooser({ toolbar, onChange }: Omit<EditableToolbarProps, 'hasFocus'>) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>
        <button
          type="button"
          aria-label="Toolbar icon"
          className="flex h-8 shrink-0 items-center gap-1 rounded-md px-1.5 text-fore-200 hover:bg-back-200"
        >
          <ToolbarIcon icon={toolbar.icon} width={16} />
          <QlIcon icon={ICON_DEFINITIONS.navDown} width={8} />
        </button>
      </Popover.Trigger>
      <Popover.Content align="start" className="grid grid-cols-5 gap-1 p-2">
        {TOOLBAR_ICONS.map((icon) => (
          <button
            key={icon}
            type="button"
            aria-label={icon}
            aria-pressed={icon === toolbar.icon}
            className={cx(
              'flex size-6 items-center justify-center rounded-md pointer-coarse:size-9',
              icon === toolbar.icon ? 'bg-back-300' : 'text-fore-200 hover:bg-back-200',
            )}
            onClick={() => {
              onChange({ ...toolbar, icon })
              setIsOpen(false)
            }}
          >
            <ToolbarIcon icon={icon} />
          </button>
        ))}
      </Popover.Content>
    </Popover.Root>
  )
}
