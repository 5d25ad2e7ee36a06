import { useState } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { useStoreSelector } from '@/core/store/access'
import { requestDocumentAccess } from '@/services/document-requests'
import { Button } from '@/ui/kit/button/button'
import { messageText } from '@/ui/messages/lookup'
import { messageRefusal } from '@/ui/toasts/toasts-slice'

/** Asks the owner of a document to let the user in. Guests have no name to ask in. */
export function RequestAccess({ documentId }: { readonly documentId: string }) {
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  const [isRequested, setIsRequested] = useState(false)
  if (isGuest) return null
  async function request() {
    try {
      await requestDocumentAccess({ documentId }, {})
      setIsRequested(true)
    } catch (failure) {
      messageRefusal('requesting access', failure)
    }
  }
  const text = isRequested ? 'requested' : 'request'
  return (
    <div role="status" className="flex basis-full flex-col items-center gap-2">
      <p className="text-sm text-fore-200">{messageText(`document.notFound.${text}.description`)}</p>
      {isRequested ? (
        <p className="font-semibold">{messageText('document.notFound.requested.title')}</p>
      ) : (
        <Button color="primary" variant="plain" shape="pill" onClick={request}>
          {messageText('document.notFound.request.title')}
        </Button>
      )}
    </div>
  )
}
