import { useState } from 'react'
import { addCustomColor, deleteCustomColor, getCustomColors } from '@/account/custom-templates'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { ColorPickerMenu } from '@/ui/kit/color-picker/color-picker-menu'
import { PopConfirm, Popover } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { MainButton } from '../../main-button'
import { isPaperColor, PAPER_COLORS, type PaperColor } from '../document-draft'
import { PagePreview } from '../page-preview'
import { PageItem, PageItems, PickerHeading, PickerLayout } from './picker-layout'

const SECTIONS = {
  standard: translate('templates.color.standard.label'),
  custom: translate('templates.color.custom.label'),
}
const RAINBOW = 'linear-gradient(27.84deg,#9A1EE5 13.12%,#2B98D5 34.39%,#88F631 57.47%,#FFDB59 80.09%,#FF493E 100%)'

/** Puts together a colour that is kept beside the others. */
function NewColor() {
  const [color, setColor] = useState<string>()
  const [isOpen, setIsOpen] = useState(false)
  const add = () => {
    if (color) addCustomColor(color)
    setColor(undefined)
    setIsOpen(false)
  }
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>
        <button type="button" className="flex w-24 flex-col items-center gap-2 p-1 text-xs text-fore-200">
          <span
            className="h-[102px] w-[72px] rounded-[3px] forced-color-adjust-none"
            style={{ background: color ?? RAINBOW }}
          />
          New color
        </button>
      </Popover.Trigger>
      <Popover.Content align="start" className="flex flex-col">
        <ColorPickerMenu color={color} onChange={setColor} />
        <MainButton className="m-3 mt-0 min-h-8 justify-center px-4" disabled={!color} onClick={add}>
          Add color
        </MainButton>
      </Popover.Content>
    </Popover.Root>
  )
}

interface ColorTemplatesProps {
  readonly chosen: string
  readonly onPick: (color: string) => void
  readonly onBack: () => void
}

/** The paper: one of the usual ones, or of any colour */
export function ColorTemplates({ chosen, onPick, onBack }: ColorTemplatesProps) {
  const [section, setSection] = useState<keyof typeof SECTIONS>(isPaperColor(chosen) ? 'standard' : 'custom')
  const customColors = useStoreSelector(getCustomColors)
  return (
    <PickerLayout
      sections={SECTIONS}
      section={section}
      onSection={(next) => setSection(next as keyof typeof SECTIONS)}
      onBack={onBack}
    >
      <PickerHeading
        title={translate(`templates.color.${section}.title`)}
        description={translate(`templates.color.${section}.description`)}
      />
      <PageItems>
        {section === 'standard' ? (
          (Object.keys(PAPER_COLORS) as PaperColor[]).map((color) => (
            <PageItem
              key={color}
              label={translate(`templates.color.${color}`)}
              isChosen={color === chosen}
              preview={<PagePreview width={72} color={color} isChosen={color === chosen} />}
              onClick={() => onPick(color)}
            />
          ))
        ) : (
          <>
            <NewColor />
            {customColors.map((color) => (
              <div key={color} className="group/color relative">
                <PageItem
                  isUnnamed
                  label={color}
                  isChosen={color === chosen}
                  preview={<PagePreview width={72} color={color} isChosen={color === chosen} />}
                  onClick={() => onPick(color)}
                />
                <PopConfirm title="Delete color" onConfirm={() => void deleteCustomColor(color)}>
                  <Button
                    size={null}
                    aria-label={`Delete color ${color}`}
                    className="absolute right-4 bottom-2.5 size-7 justify-center rounded-md bg-back-100 opacity-0 group-hover/color:opacity-100 focus-visible:opacity-100 data-[state=open]:opacity-100 pointer-coarse:opacity-100"
                  >
                    <QlIcon icon={ICON_DEFINITIONS.trash} width={13} />
                  </Button>
                </PopConfirm>
              </div>
            ))}
          </>
        )}
      </PageItems>
    </PickerLayout>
  )
}
