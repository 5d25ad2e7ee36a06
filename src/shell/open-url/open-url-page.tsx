import { useEffect } from 'react'
import { getHistory, replaceLocation } from '@/core/navigation/browser-history'
import { documentRoute, rootRoute } from '@/core/navigation/routes'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { Splash } from '../splash'
import { openFileFromUrl } from './open-from-url'

/** Some pages encode the name once more than they must. */
function decodeName(name: string | null): string | null {
  try {
    return name && decodeURIComponent(name)
  } catch {
    return name
  }
}

async function openAddress(): Promise<void> {
  const query = new URLSearchParams(getHistory().location.search)
  const source = { url: query.get('url'), loader: query.get('loader'), fileName: decodeName(query.get('fileName')) }
  try {
    const { id } = await openFileFromUrl(source, { withoutNavigation: true })
    // Whoever goes back doesn't want the file a second time.
    replaceLocation(documentRoute({ documentId: id }))
  } catch (failure) {
    messageCritical('opening document', failure)
    replaceLocation(rootRoute())
  }
}

/** Opens the file that the address names. */
export function OpenUrl() {
  useEffect(() => void openAddress(), [])
  return <Splash />
}
