import { useState } from 'react'
import { getIndustries } from '@/canvas/toolbox/industry-presets'
import { chooseFile } from '@/core/files/choose-file'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DropdownMenu } from '@/ui/kit/menu'
import { addBlankToolbar, addPresetToolbar } from './toolbar-actions'
import { importToolbar, isToolbarFile, TOOLBAR_FILE_EXTENSION } from './toolbar-files'
import { ToolbarIcon } from './toolbar-icon'

/** A new toolbar: empty, from a file, or with the tools of a trade */
export function AddToolbarMenu() {
  const [isOpen, setIsOpen] = useState(false)
  async function addFromFile() {
    const file = await chooseFile(TOOLBAR_FILE_EXTENSION)
    if (!file || !isToolbarFile(file)) return
    setIsOpen(false)
    await importToolbar(file)
  }
  return (
    <DropdownMenu.Root open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenu.Trigger asChild>
        <IconButton label="Add toolbar" icon={ICON_DEFINITIONS.plus} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content side="right" align="start" className="w-44">
        <DropdownMenu.IconItem icon={ICON_DEFINITIONS.add} onSelect={() => void addBlankToolbar()}>
          New blank toolbar
        </DropdownMenu.IconItem>
        <DropdownMenu.IconItem select icon={ICON_DEFINITIONS.import} onSelect={() => void addFromFile()}>
          Import toolbar
        </DropdownMenu.IconItem>
        <DropdownMenu.Sub>
          <DropdownMenu.MenuItem component={DropdownMenu.SubTrigger}>
            <ToolbarIcon icon="other" />
            From presets
          </DropdownMenu.MenuItem>
          <DropdownMenu.SubContent className="w-36">
            {getIndustries().map(({ id, name, icon }) => (
              <DropdownMenu.MenuItem
                key={id}
                select
                aria-label={`Select ${name} preset`}
                textValue={name}
                onSelect={async () => {
                  if (await addPresetToolbar(id)) setIsOpen(false)
                }}
              >
                <ToolbarIcon icon={icon} />
                {name}
              </DropdownMenu.MenuItem>
            ))}
          </DropdownMenu.SubContent>
        </DropdownMenu.Sub>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
