/*
 * Turns the reason why a document isn't shown into a screen with a title, an explanation and at
 * most one way on. ERRORS gives each reason its message keys and the name of a way out;
 * DocumentErrorScreen looks these up and puts the matching element into the Overlay. Trying again
 * is left to the caller through `onRetry`.
 */
import type { ReactNode } from 'react'
import { getIsCurrentUserAnonymous, signinAction } from '@/account/profile'
import { appConfig } from '@/core/platform/environment'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { OpenButton } from '@/document-actions/open-button'
import type { OpenFailureType } from '@/documents/worker/open-failure'
import { Button } from '@/ui/kit/button/button'
import { type MessageKey, messageText } from '@/ui/messages/lookup'
import { Overlay } from '../notices/overlay'
import { RequestAccess } from './request-access'

/** Why a document isn't shown: what its file or the server says */
export type DocumentErrorType = OpenFailureType | 'clientNeedsUpdate' | 'cloudDocumentNotFound' | 'noPermission'

/**
 * Holds keys, not texts: the description and the advice go through messageText when the screen is
 * drawn.
 */
interface ErrorText {
  readonly title: MessageKey
  readonly description: MessageKey
  /** Where the reason alone leaves the user without a way on */
  readonly advice?: MessageKey
  /**
   * A name and not an element, because some ways out need `documentId` or `onRetry`, which are
   * known only when the screen is drawn.
   */
  readonly wayOut?: 'openFile' | 'retry' | 'reload' | 'requestAccess' | 'signIn'
}

const COULD_NOT_OPEN = 'document.error.title'
/**
 * Shared by a missing document and a forbidden one. The words don't tell them apart; only the way
 * out differs.
 */
const GONE: ErrorText = { title: 'document.notFound.title', description: 'document.notFound.description' }

/**
 * The Record type demands an entry for each reason, so a new one in OpenFailureType won't compile
 * until it has its text here.
 */
const ERRORS: Readonly<Record<DocumentErrorType, ErrorText>> = {
  passwordRequired: {
    title: COULD_NOT_OPEN,
    description: 'document.error.passwordRequired.description',
    advice: 'document.error.passwordRequired.advice',
    wayOut: 'openFile',
  },
  emptyFile: { title: COULD_NOT_OPEN, description: 'document.error.emptyFile.description', wayOut: 'openFile' },
  notPDF: { title: COULD_NOT_OPEN, description: 'document.error.notPDF.description', wayOut: 'openFile' },
  invalidPDF: { title: COULD_NOT_OPEN, description: 'document.error.invalidPDF.description', wayOut: 'openFile' },
  sourceNotFound: {
    title: COULD_NOT_OPEN,
    description: 'document.error.sourceNotFound.description',
    advice: 'document.error.sourceNotFound.advice',
    wayOut: 'openFile',
  },
  noConnection: {
    title: COULD_NOT_OPEN,
    description: 'document.error.noConnection.description',
    advice: 'document.error.noConnection.advice',
    wayOut: 'retry',
  },
  unknownIssue: { title: COULD_NOT_OPEN, description: 'document.error.unknownIssue.description', wayOut: 'retry' },
  clientNeedsUpdate: {
    title: 'document.error.clientNeedsUpdate.title',
    description: 'document.error.clientNeedsUpdate.description.web',
    wayOut: 'reload',
  },
  cloudDocumentNotFound: { ...GONE, wayOut: 'signIn' },
  noPermission: { ...GONE, wayOut: 'requestAccess' },
}

const MAIN = { color: 'primary', variant: 'plain', shape: 'pill' } as const

/** On a new device, nobody knows yet whose the document is. */
function SignIn() {
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  // Somebody who has signed in gains nothing from this button, and without a server address there
  // is nowhere to sign in. The screen for a missing document then offers no way out of its own.
  if (!isGuest || !appConfig.apiUrl) return null
  return (
    <Button {...MAIN} onClick={() => dispatch(signinAction())}>
      Log in
    </Button>
  )
}

interface DocumentErrorScreenProps {
  readonly documentId: string
  /**
   * Undefined when no title is known, as for a document that was never in the store.
   */
  readonly name: string | undefined
  readonly type: DocumentErrorType
  /**
   * Reached only from the "Try again" button, so only by reasons whose way out is `retry`.
   */
  readonly onRetry: () => void
}

export function DocumentErrorScreen({ documentId, name, type, onRetry }: DocumentErrorScreenProps) {
  const { title, description, advice, wayOut } = ERRORS[type]
  // All of these elements are created each time, but only the chosen one is mounted; SignIn, for
  // example, doesn't read the store unless it is picked. The Record type demands an element for
  // each name in `wayOut`.
  const waysOut: Record<NonNullable<ErrorText['wayOut']>, ReactNode> = {
    openFile: <OpenButton {...MAIN}>Open a file</OpenButton>,
    retry: (
      <Button {...MAIN} onClick={onRetry}>
        Try again
      </Button>
    ),
    reload: (
      <Button {...MAIN} onClick={() => window.location.reload()}>
        Reload the page
      </Button>
    ),
    requestAccess: <RequestAccess documentId={documentId} />,
    signIn: <SignIn />,
  }
  return (
    <Overlay
      documentId={documentId}
      name={name}
      title={title}
      description={
        <>
          {messageText(description)} {advice && <span className="block">{messageText(advice)}</span>}
        </>
      }
    >
      {wayOut && waysOut[wayOut]}
    </Overlay>
  )
}
