import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DropdownMenu } from '@/ui/kit/menu'
import { messageText } from '@/ui/messages/lookup'
import { useLayersPermissions } from '../layer-model/layer-permissions'
import { useNewLayerDialog } from './new-layer-dialog'

interface NewLayerItemProps {
  readonly documentKey: DocumentKey
  readonly onCreated: (layerId: string) => void
}

/** Ends a menu of layers: what was to go to one of them goes to a new one. */
export function NewLayerItem({ documentKey, onCreated }: NewLayerItemProps) {
  const { addLayerDisabledReason: whyNot } = useLayersPermissions(documentKey)
  const openNewLayerDialog = useNewLayerDialog()
  return (
    <>
      <DropdownMenu.Separator />
      <DropdownMenu.MenuItem
        aria-disabled={whyNot ? true : undefined}
        contentClassName={whyNot && 'text-fore-300'}
        onSelect={(event) => {
          if (whyNot) return event.preventDefault()
          openNewLayerDialog({ documentKey, onCreated: ({ id }) => onCreated(id) })
        }}
      >
        <QlIcon icon={ICON_DEFINITIONS.plus} width={15} className="text-fore-200" />
        <span className="flex-1">
          {messageText('contextMenu.annotations.newLayer')}
          {whyNot && <span className="block text-2xs">{messageText(whyNot)}</span>}
        </span>
      </DropdownMenu.MenuItem>
    </>
  )
}
