import { toArray } from '@/core/values/lists'

/** A message when the value is invalid; nothing, false or an empty text when it is valid. */
export type Validator<Value = unknown> = (value: Value) => string | false | null | undefined

type Message<Value> = string | ((value: Value) => string)

const say = <Value>(message: Message<Value>, value: Value): string =>
  typeof message === 'function' ? message(value) : message

export function validatePattern(pattern: RegExp, defaultMessage: Message<string>) {
  return (value: string, message?: Message<string>): string | undefined =>
    pattern.test(value) ? undefined : say(message ?? defaultMessage, value)
}

const EMAIL_ERROR = 'is not a valid email'
const REQUIRED_ERROR = 'required'

export const validateEmail = Object.assign(validatePattern(/^[^\s@]+@[^\s@]+$/, EMAIL_ERROR), { EMAIL_ERROR })

export const validateOptionalEmail = (value: string, message?: Message<string>): string | undefined =>
  value ? validateEmail(value, message) : undefined

/** Nothing typed yet is no mistake. */
export const validateNumberPattern = validatePattern(/^([+-]?\d*(\.\d+)?)$/, 'not a number')

export const validateNumber: Validator = (value) => (Number.isNaN(Number(value)) ? 'Not a number' : undefined)

export function validateRange(min: number, max: number): Validator {
  return (value) => {
    const number = Number(value) || 0
    if (number < min) return `min. ${min}`
    return number > max ? `max. ${max}` : undefined
  }
}

export function validateMinValue(min: number, message?: string, inclusive = true): Validator {
  return (value) => {
    const number = Number(value)
    const isValid = inclusive ? number >= min : number > min
    return validateNumber(value) || (isValid ? undefined : message || `Min value is ${min}`)
  }
}

interface WithLength {
  readonly length: number
}

export function validateLength(min: number, max: number, message?: string): Validator<WithLength | null | undefined> {
  return (value) => {
    const length = value?.length ?? 0
    if (length >= min && length <= max) return undefined
    return message || `should have between ${min} and ${max} characters`
  }
}

export function validateMaxLength(
  max: number,
  message?: string | ((max: number, value: unknown) => string),
): Validator {
  return (value) => {
    const hasLength = typeof value === 'string' || Array.isArray(value)
    if (!hasLength || value.length <= max) return undefined
    if (typeof message === 'function') return message(max, value)
    return message || `cannot be longer than ${max} characters`
  }
}

export const validateNotBlank: Validator<string> = (value) => (value && !value.trim() ? 'cannot be blank' : undefined)

export const validateRequired: Validator & { error: string } = Object.assign(
  (value: unknown) => {
    const isEmpty = typeof value === 'string' ? !value.trim() : Array.isArray(value) ? value.length === 0 : !value
    return isEmpty ? REQUIRED_ERROR : undefined
  },
  { error: REQUIRED_ERROR },
)

export function validateUrl(text: string, strict = false): string | undefined {
  const address = URL.canParse(text) ? new URL(text) : undefined
  const isValid = strict
    ? address !== undefined && text.startsWith(address.origin)
    : address !== undefined || URL.canParse(`http://${text}`)
  return isValid ? undefined : 'Invalid URL'
}

interface ChangeValidators<Value> {
  onChange: (field: { value: Value }) => string | undefined
}
export type Checks<Value> = Validator<Value> | readonly Validator<Value>[]

/** What the first check says that has something to say. */
export function firstMessage<Value>(checks: Checks<Value>, value: Value): string | undefined {
  for (const check of toArray(checks)) {
    const message = check(value)
    if (message) return message
  }
  return undefined
}

/** What a form field gets as its validators: those given, or else the checks, whose first message counts. */
export function fieldValidators<Value>(options: {
  validate: Checks<Value>
  validators?: undefined
}): ChangeValidators<Value>
export function fieldValidators<Given>(options: { validators: Given; validate?: Checks<never> }): Given
export function fieldValidators({ validators, validate }: { validators?: unknown; validate?: Checks<never> }): unknown {
  if (validators || !validate) return validators
  const changeValidators: ChangeValidators<never> = { onChange: ({ value }) => firstMessage(validate, value) }
  return changeValidators
}
