import { APP_VERSION } from '@/core/diagnostics/app-version'
import { getPdfConfig } from '@/core/platform/environment'
import { appPlatform } from '@/core/platform/platform'
import { getState } from '@/core/store/access'
import { isSignedIn } from '@/core/user/current-user'
import { type Feedback, sendFeedback, sendFeedbackAsGuest } from '@/services/feedback'

export interface FeedbackValues {
  readonly name: string
  readonly email: string
  readonly where: string
  readonly description: string
  readonly accept: boolean
}

const describeDevice = () => ({
  version: APP_VERSION,
  platform: appPlatform(),
  browser: navigator.userAgent,
  window: `${window.innerWidth} x ${window.innerHeight}`,
})

function openMailProgram({ kind, text, details }: Feedback): void {
  const body = `${text}\n\n${JSON.stringify(details, null, 2)}`
  const query = `subject=${encodeURIComponent(`Quillory PDF: ${kind}`)}&body=${encodeURIComponent(body)}`
  window.location.href = `mailto:${getPdfConfig().supportEmail}?${query}`
}

/** To our own server, which says whether it was taken; without one, the user's mail program has the text ready. */
export async function submitFeedback(kind: string, values: FeedbackValues): Promise<'sent' | 'mail'> {
  const { name, email, where, description } = values
  const feedback = { kind, text: description, details: { name, email, where, ...describeDevice() } }
  if (!getPdfConfig().apiUrl) {
    openMailProgram(feedback)
    return 'mail'
  }
  await (isSignedIn(getState()) ? sendFeedback : sendFeedbackAsGuest)(feedback)
  return 'sent'
}
