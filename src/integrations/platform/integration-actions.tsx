import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { DropdownMenu } from '@/ui/kit/menu'
import { executeAction } from './actions'
import { IntegrationIcon } from './integration-icon'
import { documentPayload } from './manifests'
import { type IntegrationEntries, useIntegrationEntries } from './queries'

/** The connected services that can do something with a document */
export function useDocumentServices(document: DocumentRecord): readonly IntegrationEntries[] {
  const userId = useStoreSelector(getCurrentUserId)
  const services = useIntegrationEntries('action', documentPayload(document, userId))
  const { fileSource } = document
  if (!isCloudDocument(document) || (fileSource && !fileSource.integrationPlatformType)) return []
  return services.filter(({ manifest, entries }) => manifest.connected && entries.length > 0)
}

/** What a service can do, in a menu */
export const ServiceItems = ({ entries }: Pick<IntegrationEntries, 'entries'>) =>
  entries.map(({ component, integrationType, action, payload, whyNot }) => (
    <DropdownMenu.Item
      key={component.label}
      title={whyNot}
      disabled={!action || whyNot !== undefined}
      onSelect={() => action && void executeAction(action, payload)}
    >
      {component.icon && <IntegrationIcon integrationType={integrationType} icon={component.icon} width={15} />}
      {component.label}
    </DropdownMenu.Item>
  ))

/** What all of them can do, below the document's own menu */
export const IntegrationItems = ({ document }: { readonly document: DocumentRecord }) =>
  useDocumentServices(document).map(({ manifest, entries }) => (
    <div key={manifest.type}>
      <DropdownMenu.Separator />
      <ServiceItems entries={entries} />
    </div>
  ))
