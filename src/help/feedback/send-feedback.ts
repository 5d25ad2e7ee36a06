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
  /** What led to a problem */
  readonly repro: string
  readonly accept: boolean
}

interface PhoneDevice {
  readonly model: string
  readonly osVersion: string
  /** In bytes */
  readonly memUsed: number
}

/** The phone's model, system and memory in use, as its shell tells them */
async function describePhone(): Promise<{ readonly device?: string }> {
  const { Capacitor } = globalThis as {
    Capacitor?: { readonly Plugins?: { readonly Device?: { getInfo(): Promise<PhoneDevice> } } }
  }
  const info = await Capacitor?.Plugins?.Device?.getInfo().catch(() => undefined)
  if (!info) return {}
  const memory = Math.round((info.memUsed / 1048576) * 10) / 10
  return { device: `${info.model} (${info.osVersion}) [${memory}MB]` }
}

const describeProgram = () => ({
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
  const { name, email, where, description, repro } = values
  const details = { name, email, where, ...(repro && { repro }), ...describeProgram(), ...(await describePhone()) }
  const feedback = { kind, text: description, details }
  if (!getPdfConfig().apiUrl) {
    openMailProgram(feedback)
    return 'mail'
  }
  await (isSignedIn(getState()) ? sendFeedback : sendFeedbackAsGuest)(feedback)
  return 'sent'
}
