import { type ReactNode, useEffect, useState } from 'react'
import { isCurrentUserGuest, signinAction, signupAction } from '@/account/profile'
import { HttpError, hasStatus } from '@/core/errors'
import { PDF_AND_IMAGE_MIME_LIST } from '@/core/files/file-types'
import { getHistory, pushLocation, replaceLocation } from '@/core/navigation/browser-history'
import { appendQueryParams, documentRoute, rootRoute } from '@/core/navigation/routes'
import { getPdfConfig } from '@/core/platform/environment'
import { dispatch, getState } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { wordsOf } from '@/core/values/text'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { authorizeDriveHere, receiveConsent } from '@/integrations/cloud-drives/authorization'
import { type CloudFile, FILE_CALLS } from '@/integrations/cloud-drives/cloud-files'
import { findUsableAccount } from '@/integrations/cloud-drives/connected-accounts'
import { DRIVES, type DriveKey } from '@/integrations/cloud-drives/drives'
import { type HandedFiles, readHandedFiles } from '@/integrations/cloud-drives/handed-files'
import { nativeAppLink } from '@/integrations/cloud-drives/native-links'
import { openCloudFiles } from '@/integrations/cloud-drives/open-cloud-files'
import { createLocalDocument } from '@/sync/local-documents'
import { FailureView } from '@/ui/failures/failure-view'
import { LogoWatermark } from '@/ui/icons/logo'
import { Button } from '@/ui/kit/button/button'
import { messageError } from '@/ui/toasts/toasts-slice'
import type { ScreenProps } from './screen-table'
import { Splash } from './splash'

// The pages that drives and chats lead to

const query = () => new URLSearchParams(getHistory().location.search)
const goHome = () => replaceLocation(rootRoute())

const Notice = ({ children }: { readonly children: ReactNode }) => (
  <main className="h-dvh">
    <FailureView icon={<LogoWatermark />} title={children}>
      <Button plain primary shape="pill" onClick={goHome}>
        Go back home
      </Button>
    </FailureView>
  </main>
)

/** Begins once, with the page. */
function useWork(work: () => unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the address doesn't change under its page
  useEffect(() => void work(), [])
}

// ---- back from a vendor's consent page ----

export function DriveConsent() {
  const [isForOther, setIsForOther] = useState(false)
  useWork(async () => {
    const next = await receiveConsent(query())
    if (next !== null) return replaceLocation(next)
    setIsForOther(true)
    window.close()
  })
  return isForOther ? <Notice>You can close this window.</Notice> : <Splash />
}

// ---- "open with", in the drive itself ----

async function openHandedFiles(key: DriveKey, handed: HandedFiles): Promise<void> {
  const { drive } = DRIVES[key]
  const account = await findUsableAccount(drive, handed.userId)
  if (!account)
    return authorizeDriveHere(drive, { loginHint: handed.userId, trigger: `${DRIVES[key].sourceName}Integration` })
  const files: CloudFile[] = await Promise.all(handed.files.map((file) => FILE_CALLS[drive].describe(account, file)))
  if ((await openCloudFiles(key, account, files)).length === 0) goHome()
}

export function OpenFromDrive({ params: { integration = '' } }: ScreenProps) {
  const isKnown = Object.hasOwn(DRIVES, integration)
  useWork(async () => {
    if (!isKnown) return
    const state = query().get('state')
    if (isCurrentUserGuest(getState())) {
      const start = state ? signupAction : signinAction
      await dispatch(start({ acrValues: { displaymode: integration } }))
      return
    }
    const handed = state ? readHandedFiles(state) : null
    // Without files, whoever comes here picks them in the menu for opening.
    if (!state) {
      const openInPlatform = query().get('openInPlatform') ?? undefined
      return replaceLocation(rootRoute({}, { openMenu: true, openInPlatform }))
    }
    if (!handed) {
      messageError('We cannot proceed with the request due to an invalid state parameter')
      return goHome()
    }
    try {
      await openHandedFiles(integration as DriveKey, handed)
    } catch (failure) {
      console.warn('Opening files of a drive failed', failure)
      messageError('The files could not be fetched. Try again from your drive.')
      goHome()
    }
  })
  return isKnown ? <Splash /> : <Notice>Unable to process the request</Notice>
}

// ---- signing in to a drive for a native application ----

export function ReauthorizeDrive({ params: { integration = '' } }: ScreenProps) {
  useWork(async () => {
    if (isCurrentUserGuest(getState())) return void (await dispatch(signinAction({})))
    const asked = query()
    if (!asked.has('codeRequested') && Object.hasOwn(DRIVES, integration)) {
      asked.set('codeRequested', 'true')
      const back = { pathname: getHistory().location.pathname, search: `?${asked}` }
      const options = {
        loginHint: asked.get('userId') ?? undefined,
        platform: asked.get('openInPlatform') ?? undefined,
      }
      return authorizeDriveHere(DRIVES[integration as DriveKey].drive, options, back)
    }
    const documentId = asked.get('documentId')
    const link = documentId && nativeAppLink(asked.get('openInPlatform'), documentId)
    if (link) window.location.replace(link)
    else goHome()
  })
  return <Splash />
}

// ---- a file from a chat ----

const CHAT_KEYS = ['tempUrl', 'filename', 'fileId', 'fileMimeType']

/** Anybody can make such a link: only the application's own services and those of its settings are asked. */
const isFileOrigin = (origin: string) =>
  [window.location.origin, new URL(getPdfConfig().apiUrl || '/', window.location.href).origin]
    .concat(wordsOf(getPdfConfig().fileLoaderOrigins))
    .includes(origin)

export function OpenFromChat() {
  const [hasFailed, setHasFailed] = useState(false)
  const [asked] = useState(query)
  const title = asked.get('filename') ?? 'New document'
  useWork(async () => {
    const [address, id, mimeType] = [
      asked.get('tempUrl') ?? '',
      asked.get('fileId') ?? newId(),
      asked.get('fileMimeType') ?? 'application/pdf',
    ]
    if (!URL.canParse(address) || !PDF_AND_IMAGE_MIME_LIST.includes(mimeType)) return setHasFailed(true)
    const known = Object.values(getDocumentEntries(getState())).find(({ fileSource }) => fileSource?.id === id)
    if (known) return replaceLocation(documentRoute({ documentId: known.id }))
    const { origin } = new URL(address)
    if (!isFileOrigin(origin)) {
      messageError(`Files of ${origin} can’t be opened here. Whoever runs this application can allow it.`)
      return setHasFailed(true)
    }
    const further = Object.fromEntries([...asked].filter(([key]) => !CHAT_KEYS.includes(key)))
    try {
      const response = await fetch(appendQueryParams(address, further))
      if (!response.ok) throw new HttpError(response.status, response.statusText, undefined)
      const blob = await response.blob()
      const file = new File([blob], title, { type: blob.type || mimeType })
      const fileSource = { name: 'Slack', id, mimeType }
      const document = await createLocalDocument({ file, title, fileSource }, { withoutNavigation: true })
      pushLocation(documentRoute({ documentId: document.id }))
    } catch (failure) {
      console.warn('Opening a file of a chat failed', failure)
      const isGone = hasStatus(failure, 403, 404)
      if (isGone) messageError('The file you are trying to access is no longer available.')
      setHasFailed(true)
    }
  })
  if (!hasFailed) return <Splash />
  return <Notice>Unable to process the file: {title}</Notice>
}
