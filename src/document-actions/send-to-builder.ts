import { pushLocation } from '@/core/navigation/browser-history'
import { toolRoute } from '@/core/navigation/routes'

/** The part of the address that names the documents, one by one */
export const BUILDER_DOCUMENTS = 'documentBuilderId'

/** Where their pages can be put together to a new document */
export const sendToBuilder = (documentIds: readonly string[]): void =>
  pushLocation(toolRoute({ name: 'merge' }, { [BUILDER_DOCUMENTS]: documentIds }))
