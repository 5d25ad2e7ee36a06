import { hasFields, isAnything } from '@/core/values/checks'
import { forEverybody, type Routes, readBody } from '../http/call'
import { isShortText } from '../http/field-checks'
import { createLimit } from '../http/limits'
import { sendMail } from './mails'

const limit = createLimit(20, 24 * 3600)

export const feedbackRoutes: Routes = {
  'POST /api/v1/feedback': forEverybody(async (call) => {
    const isFeedback = hasFields({ text: isShortText(20_000), kind: isShortText(100), details: isAnything })
    const { text, kind, details } = await readBody<{ text: string; kind: string; details: unknown }>(call, isFeedback)
    limit.take(call.caller?.id ?? (call.address || 'guests'))
    await sendMail(call.db, call.settings, {
      to: call.settings.feedbackAddress,
      subject: `Feedback: ${kind}`,
      text: `${text}\n\n${call.caller?.id ?? 'guest'}\n${JSON.stringify(details, null, 2)?.slice(0, 20_000) ?? ''}`,
    })
  }),
}
