/*
 * Offers what connected services can do with a document as menu items, and runs the chosen one.
 * useDocumentServices decides which services apply, IntegrationItems gives each a submenu, and
 * ServiceItems renders bare entries for any menu. Whether an action is running is kept in the
 * shared query client and not in the item, so it outlasts a closed menu.
 */
import { useIsMutating, useMutation } from '@tanstack/react-query'
import { queryClient } from '@/core/async/query-client'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { Submenu } from '@/ui/commands/command-menu'
import { Loading } from '@/ui/kit/loading'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { executeAction } from './actions'
import { IntegrationIcon, IntegrationLogoIcon } from './integration-icon'
import { documentPayload, type IntegrationEntry } from './manifests'
import { type IntegrationEntries, useIntegrationEntries } from './queries'

/** The connected services that can do something with a document */
export function useDocumentServices(document: DocumentRecord): readonly IntegrationEntries[] {
  const userId = useStoreSelector(getCurrentUserId)
  const services = useIntegrationEntries('action', documentPayload(document, userId))
  const { fileSource } = document
  // Three cases: a document that isn't in the cloud gets no services, nor does one whose source
  // lacks an integrationPlatformType, such as a file from a built-in drive. One without a source,
  // or from a service of the platform, goes on to the filter.
  if (!isCloudDocument(document) || (fileSource && !fileSource.integrationPlatformType)) return []
  return services.filter(({ manifest, entries }) => manifest.connected && entries.length > 0)
}

function ServiceItem({ component, integrationType, action, payload, whyNot }: IntegrationEntry) {
  // In every menu that shows it, and in the next one
  const mutationKey = ['integrations', 'action', integrationType, action?.type, payload.bookId]
  // The key holds the service, the kind of action and the document's id, so the same action on
  // another document isn't held up.
  const isRunning = useIsMutating({ mutationKey }, queryClient) > 0
  // executeAction reports its own failures and resolves, so the item is freed after a failure too.
  // The client is passed explicitly and must be the one that useIsMutating counts in.
  const { mutate } = useMutation(
    { mutationKey, mutationFn: async () => action && executeAction(action, payload) },
    queryClient,
  )
  // An entry without an action, or with a reason in whyNot, is truly disabled. A running one is
  // merely marked by aria-disabled and still receives selections, so onSelect itself has to ignore
  // them.
  return (
    <DropdownMenu.Item
      title={whyNot}
      disabled={!action || whyNot !== undefined}
      // It keeps the focus, so that the keys still work in the menu.
      aria-disabled={isRunning}
      className={cx(isRunning && 'opacity-50')}
      select={action?.behaviour.type === 'command'}
      onSelect={() => isRunning || mutate()}
    >
      {isRunning ? (
        <Loading width={15} />
      ) : (
        component.icon && <IntegrationIcon integrationType={integrationType} icon={component.icon} width={15} />
      )}
      {component.label}
    </DropdownMenu.Item>
  )
}

/** What a service can do, in a menu */
export const ServiceItems = ({ entries }: Pick<IntegrationEntries, 'entries'>) =>
  entries.map((entry) => <ServiceItem key={entry.component.label} {...entry} />)

/** What each of them can do, below the document's own menu */
export function IntegrationItems({ document }: { readonly document: DocumentRecord }) {
  const services = useDocumentServices(document)
  // Leaves out the separator too, which would otherwise stand at the menu's end with nothing below
  // it.
  if (services.length === 0) return null
  return (
    <>
      <DropdownMenu.Separator />
      {services.map(({ manifest: { type, name = type }, entries }) => (
        <Submenu key={type} label={name} logo={<IntegrationLogoIcon integrationType={type} alt="" width={15} />}>
          <ServiceItems entries={entries} />
        </Submenu>
      ))}
    </>
  )
}
