import { Loading } from '@/ui/kit/loading'
import { interpolateMessage, messageText } from '@/ui/messages/lookup'
import { Overlay } from '../notices/overlay'
import { RequestAccess } from './request-access'

interface ScreenProps {
  readonly documentId: string
  readonly name: string | undefined
}

/** The server brings an old document to its present form. */
export const DocumentMigratingScreen = (props: ScreenProps) => (
  <Overlay
    {...props}
    icon={<Loading />}
    title="document.migrating.title"
    description={messageText('document.migrating.description')}
  />
)

export const DocumentAccessRevokedScreen = (props: ScreenProps) => (
  <Overlay
    {...props}
    title="document.accessRevoked.title"
    description={interpolateMessage(messageText('document.accessRevoked.description'), {
      revokeAction: messageText('document.accessRevoked.action'),
    })}
  >
    <RequestAccess documentId={props.documentId} />
  </Overlay>
)

/** Nothing is known of the document until the server has answered. */
export const DocumentFetchingScreen = () => (
  <div
    role="status"
    aria-label="Loading"
    className="dark flex size-full items-center justify-center bg-desk text-fore-100"
  >
    <Loading width={32} />
  </div>
)
