import { getIsCurrentUserAnonymous, signinAction } from '@/account/profile'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { isPlainObject } from '@/core/values/records'
import { isCloudDocument } from '@/documents/store/document-records'
import { getDocumentById } from '@/documents/store/documents-slice'
import { Button } from '@/ui/kit/button/button'
import { MessageContent } from '@/ui/toasts/toast-banners'

/** For which documents the user has closed it */
const CLOSED_KEY = 'anonymousDocumentBanner'

/** Others see who drew something: whoever came by a link can say their name. */
export function AnonymousAccessDocumentBanner({ documentId }: { readonly documentId: string }) {
  const isAnonymous = useStoreSelector(getIsCurrentUserAnonymous)
  const isCloud = useStoreSelector((state) => isCloudDocument(getDocumentById(documentId)(state)))
  const stored = useStoreSelector(selectUserLocalSetting(CLOSED_KEY))
  const closed = isPlainObject(stored) ? stored : {}
  if (!isAnonymous || !isCloud || closed[documentId]) return null
  const close = () => void dispatch(setUserLocalSetting(CLOSED_KEY, { ...closed, [documentId]: true }))
  return (
    <MessageContent onClose={close} className="pointer-events-auto @container max-w-[640px]">
      <div className="flex items-center gap-3">
        <span className="min-w-0 flex-1">
          <b>Don’t stay anonymous</b>
          <span className="hidden font-normal @min-[420px]:inline"> log in to show your name behind any edits</span>
        </span>
        <Button shape="pill" size="sm" className="bg-white/15 px-3 text-white" onClick={() => dispatch(signinAction())}>
          Log in
        </Button>
      </div>
    </MessageContent>
  )
}
