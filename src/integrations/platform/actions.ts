/*
 * Carries out one action of a service on the integration platform. A form is opened as a page in a
 * dialog; anything else is posted to the platform. executeAction catches what run throws and tells
 * the user, so its promise resolves after a failure as well.
 */
import { HttpError, NetworkRequestError, UnexpectedError } from '@/core/errors'
import { newUuid } from '@/core/values/ids'
import { getAppDialogs } from '@/ui/app-dialogs'
import { messageCritical, messageError } from '@/ui/toasts/toasts-slice'
import { fetchIntegrationPlatform, fillPathTemplate, type IntegrationAction, type Payload } from './manifests'

async function run({ behaviour }: IntegrationAction, payload: Payload): Promise<void> {
  const path = fillPathTemplate(behaviour.path, payload)
  if (behaviour.type === 'form') {
    // Without a handler for pages this does nothing. Each opening gets a dialog id of its own.
    getAppDialogs().openIntegrationPage?.({ dialogId: newUuid(), path, payload })
    return
  }
  // The body's own fields stand beside the payload: { copies: 2 } and bookId "plan" give
  // {"standardPayload":{"bookId":"plan"},"copies":2}.
  const response = await fetchIntegrationPlatform(path, {
    method: 'POST',
    headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
    body: JSON.stringify({ standardPayload: payload, ...behaviour.body }),
  })
  // A refusal arrives as an ordinary response, so it has to be turned into an error here to be
  // reported.
  if (!response.ok) throw new HttpError(response.status, response.statusText, await response.text())
}

/** Opens a page of the service, or lets it do something. The user hears of a failure; nobody else does. */
export async function executeAction(action: IntegrationAction, payload: Payload): Promise<void> {
  try {
    await run(action, payload)
  } catch (failure) {
    if (NetworkRequestError.is(failure)) {
      messageError('There was an issue with your network.  Please check your connection and try again.')
      return
    }
    // Goes along with the action and payload, so the report shows what was attempted.
    const reason = new UnexpectedError('IntegrationPlatform: Executing action failed').withCause(failure)
    messageCritical('performing the action', reason.withData({ action, payload }))
  }
}
