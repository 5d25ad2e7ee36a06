import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { DropdownMenu } from '@/ui/kit/menu'
import { executeAction } from './actions'
import { IntegrationIcon } from './integration-icon'
import { documentPayload } from './manifests'
import { useIntegrationEntries } from './queries'

/** What connected services can do with a document, for its menu; nothing where there are none */
export function IntegrationItems({ document }: { readonly document: DocumentRecord }) {
  const userId = useStoreSelector(getCurrentUserId)
  const services = useIntegrationEntries('action', documentPayload(document, userId))
  const { fileSource } = document
  if (!isCloudDocument(document) || (fileSource && !fileSource.integrationPlatformType)) return null
  return services
    .filter(({ manifest, entries }) => manifest.connected && entries.length > 0)
    .map(({ manifest, entries }) => (
      <div key={manifest.type}>
        <DropdownMenu.Separator />
        {entries.map(({ component, integrationType, action, payload, whyNot }) => (
          <DropdownMenu.Item
            key={component.label}
            title={whyNot}
            disabled={!action || whyNot !== undefined}
            onSelect={() => action && void executeAction(action, payload)}
          >
            {component.icon && <IntegrationIcon integrationType={integrationType} icon={component.icon} width={15} />}
            {component.label}
          </DropdownMenu.Item>
        ))}
      </div>
    ))
}
