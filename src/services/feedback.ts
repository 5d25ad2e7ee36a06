import { feedbackPath } from './endpoints'
import { jsonHeaders, requestBodyOnly } from './http-client'

export interface Feedback {
  readonly kind: string
  readonly text: string
  readonly details: Readonly<Record<string, unknown>>
}

export const sendFeedback = requestBodyOnly('POST')<unknown, Feedback>(feedbackPath)
/** Guests have something to say, too. */
export const sendFeedbackAsGuest = requestBodyOnly('POST', { headers: jsonHeaders })<unknown, Feedback>(feedbackPath)
