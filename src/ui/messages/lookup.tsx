import { cloneElement, isValidElement, memo, type ReactNode } from 'react'
import { UnexpectedError } from '@/core/errors'
import { APP_MESSAGES, type MessageKey } from './application-messages'
import {
  APP_RICH_MESSAGES,
  FUNCTION_MESSAGES,
  PROJECTS_MESSAGES,
  PROJECTS_RICH_MESSAGES,
  type ProjectsMessageKey,
} from './message-functions'

export type { MessageKey }

type TextTable = Readonly<Record<string, string>>

/** "!" marks a text that is shown as it stands: names and other words that no table can know. */
export type LiteralText = `!${string}`

export type MessageValues = Readonly<Record<string, ReactNode>>

function getTranslation(table: TextTable, key: string): string {
  const text = Object.hasOwn(table, key) ? table[key] : undefined
  if (text) return text
  new UnexpectedError(
    `getTranslation 'key' prop must be an prep key of the translations object.  Found "${key}".`,
  ).captureInSentry()
  return ''
}

/** Any text of the application; `T` shows one with values in it. */
export const translate = (key: MessageKey, isPlural = false): string =>
  getTranslation(APP_MESSAGES, isPlural ? `${key}.plural` : key)

/** @public */
export const getProjectsTranslation = (key: ProjectsMessageKey): string => getTranslation(PROJECTS_MESSAGES, key)

/** For where an element can't stand, such as names for assistive technology */
export const messageText = (source: MessageKey | LiteralText): string =>
  source.startsWith('!') ? source.slice(1) : translate(source as MessageKey)

function getLocalisedElement<Table extends object, Key extends keyof Table>(table: Table, key: Key): Table[Key] {
  if (Object.hasOwn(table, key)) return table[key]
  new UnexpectedError(
    `getLocalisedElement 'key' prop must be a key of the function table.  Found "${String(key)}".`,
  ).captureInSentry()
  return (() => '') as Table[Key]
}

export const getFunctionMessage = <Key extends keyof typeof FUNCTION_MESSAGES>(key: Key) =>
  getLocalisedElement(FUNCTION_MESSAGES, key)
export const getRichMessage = <Key extends keyof typeof APP_RICH_MESSAGES>(key: Key) =>
  getLocalisedElement(APP_RICH_MESSAGES, key)
export const getProjectsRichMessage = <Key extends keyof typeof PROJECTS_RICH_MESSAGES>(key: Key) =>
  getLocalisedElement(PROJECTS_RICH_MESSAGES, key)

/** Splits into text, name, text, name, …, text. */
const PLACEHOLDER = /\{(\w+)\}/

function withLineBreaks(text: string, position: number): ReactNode[] {
  // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a message never change places.
  return text.split('\n').flatMap((line, index) => (index === 0 ? [line] : [<br key={`${position}.${index}`} />, line]))
}

function placeholderValue(name: string, values: MessageValues, position: number): ReactNode {
  if (!Object.hasOwn(values, name)) {
    console.warn('[TRANSLATION] missing translation variable', name)
    return null
  }
  const value = values[name]
  return isValidElement(value) ? cloneElement(value, { key: position }) : value
}

export function interpolateMessage(message: string, values: MessageValues): ReactNode[] {
  return message
    .split(PLACEHOLDER)
    .flatMap((part, position) =>
      position % 2 === 0 ? withLineBreaks(part, position) : [placeholderValue(part, values, position)],
    )
}

/** Pieces are joined, so that a key can be built from an id: ['templates.grid.', id, '.title']. */
export type MessageSource = MessageKey | LiteralText | readonly (string | number)[]

function renderTranslation(
  source: ReactNode | MessageSource,
  { isPlural = false }: { isPlural?: boolean } = {},
  values: MessageValues = {},
): ReactNode {
  const key = Array.isArray(source) ? source.join('') : (source as ReactNode)
  if (typeof key !== 'string') return key
  if (key.startsWith('!')) return key.slice(1)
  const text = translate(key as MessageKey, isPlural)
  return text ? interpolateMessage(text, values) : null
}

type TSource = {
  t?: MessageSource | null
  name?: MessageSource | null
  children?: MessageSource | React.ReactElement | number | null
}
export type TProps = TSource & { isPlural?: boolean } & { [value: string]: unknown }

/** Shows a message in its parent's style; all other props fill its placeholders. */
export const T = memo(function T({ t, name, children, isPlural, ...values }: TProps) {
  const source = t || name || children
  if (!source) return null
  return renderTranslation(source, { isPlural }, values as MessageValues)
})
T.displayName = 'T'
