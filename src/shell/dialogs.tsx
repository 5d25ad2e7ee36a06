import { Suspense, useEffect, useState } from 'react'
import { lazyPart } from '@/core/async/load-part'
import { type AppDialogs as Dialogs, setAppDialogs } from '@/ui/app-dialogs'

const ShareModal = lazyPart(async () => (await import('@/sharing/share-dialog/share-dialog')).ShareModal)

type Shared = Parameters<Dialogs['openShareModal']>

/** What every screen can open, and what stays open while the screens change */
export function AppDialogs() {
  const [shared, setShared] = useState<Shared>()
  useEffect(() => {
    setAppDialogs({ openShareModal: (...args) => setShared(args) })
    return () => setAppDialogs({ openShareModal: undefined })
  }, [])
  if (!shared) return null
  const [documentId, view] = shared
  return (
    <Suspense>
      <ShareModal documentId={documentId} view={view} onClose={() => setShared(undefined)} />
    </Suspense>
  )
}
