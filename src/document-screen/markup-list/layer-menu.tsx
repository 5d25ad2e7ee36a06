import { useMemo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { getLayersOfDocument, layerIdOf } from '@/documents/store/layers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { LayerMenuItems } from '../layers/dialogs/layer-menu-items'
import { NewLayerItem } from '../layers/dialogs/new-layer-item'
import { groupLayers, layerGroupSections } from '../layers/layer-model/layer-groups'
import { EDIT_BUTTON } from './inline-editors'
import type { MarkupRow } from './markup-rows'

interface LayerMenuProps {
  readonly row: Pick<MarkupRow, 'annotation'>
  readonly documentKey: DocumentKey
  readonly onSelect: (layerId: string) => void
}

function Items({ row, documentKey, onSelect }: LayerMenuProps) {
  const layers = useStoreSelector(getLayersOfDocument(documentKey.documentId))
  const sections = useMemo(() => layerGroupSections(groupLayers(layers)), [layers])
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
