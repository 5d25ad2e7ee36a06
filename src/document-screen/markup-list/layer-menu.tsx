import type { DocumentKey } from '@/core/values/document-keys'
import { layerIdOf } from '@/documents/store/layers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { LayerMenuItems } from '../layers/dialogs/layer-menu-items'
import { NewLayerItem } from '../layers/dialogs/new-layer-item'
import { useLayerChoices } from '../layers/layer-model/layer-choices'
import { EDIT_BUTTON } from './inline-editors'
import type { MarkupRow } from './markup-rows'

interface LayerMenuProps {
  readonly row: Pick<MarkupRow, 'annotation'>
  readonly documentKey: DocumentKey
  readonly onSelect: (layerId: string) => void
}

function Items({ row, documentKey, onSelect }: LayerMenuProps) {
  const sections = useLayerChoices(documentKey.documentId, [row.annotation])
  return (
    <>
      <LayerMenuItems sections={sections} currentLayerId={layerIdOf(row.annotation)} onSelect={onSelect} />
      <NewLayerItem documentKey={documentKey} onCreated={onSelect} />
    </>
  )
}

/** Moves the markup of a row to another layer, or to a new one. */
export function LayerMenu(props: LayerMenuProps) {
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <Button size={null} tight aria-label="Edit Layer" title="Edit Layer" tabIndex={-1} className={EDIT_BUTTON}>
          <QlIcon icon={ICON_DEFINITIONS.edit} width={10} />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        <Items {...props} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
