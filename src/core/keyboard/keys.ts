import { UnexpectedError } from '../errors'
import { isApplePlatform } from '../platform/platform'

type Digit = '0' | '1' | '2' | '3' | '4' | '5' | '6' | '7' | '8' | '9'
type Letter =
  | 'a'
  | 'b'
  | 'c'
  | 'd'
  | 'e'
  | 'f'
  | 'g'
  | 'h'
  | 'i'
  | 'j'
  | 'k'
  | 'l'
  | 'm'
  | 'n'
  | 'o'
  | 'p'
  | 'q'
  | 'r'
  | 's'
  | 't'
  | 'u'
  | 'v'
  | 'w'
  | 'x'
  | 'y'
  | 'z'
type FunctionKey = `f${Exclude<Digit, '0'> | `1${Digit}` | '20' | '21' | '22' | '23' | '24'}`

function run<Name extends string>(names: Iterable<string>, firstCode: number): Record<Name, number> {
  return Object.fromEntries(Array.from(names, (name, i) => [name, firstCode + i])) as Record<Name, number>
}

const DIGITS = '0123456789'

/** Readable names for the browser's key codes. Some codes come from one browser or keyboard layout only. */
export const KEY_CODES = {
  ...run<Letter>('abcdefghijklmnopqrstuvwxyz', 65),
  ...run<Digit>(DIGITS, 48),
  ...run<`numpad${Digit}`>(
    Array.from(DIGITS, (digit) => `numpad${digit}`),
    96,
  ),
  ...run<FunctionKey>(
    Array.from({ length: 24 }, (_, i) => `f${i + 1}`),
    112,
  ),
  break: 3,
  backspace: 8,
  tab: 9,
  clear: 12,
  enter: 13,
  shift: 16,
  ctrl: 17,
  alt: 18,
  pause: 19,
  capslock: 20,
  hangul: 21,
  hanja: 25,
  escape: 27,
  conversion: 28,
  nonconversion: 29,
  space: 32,
  pageUp: 33,
  pageDown: 34,
  end: 35,
  home: 36,
  arrowLeft: 37,
  arrowUp: 38,
  arrowRight: 39,
  arrowDown: 40,
  select: 41,
  print: 42,
  execute: 43,
  printscreen: 44,
  insert: 45,
  delete: 46,
  help: 47,
  ':': 58,
  'semicolon (firefox), equals': 59,
  '<': 60,
  'equals (firefox)': 61,
  ß: 63,
  '@ (firefox)': 64,
  'Windows Key / Left ⌘ / Chromebook Search key': 91,
  'right window key': 92,
  'Windows Menu / Right ⌘': 93,
  sleep: 95,
  multiply: 106,
  plus: 107,
  'numpad period (firefox)': 108,
  minus: 109,
  'decimal point': 110,
  divide: 111,
  'num lock': 144,
  'scroll lock': 145,
  '^': 160,
  '!': 161,
  '؛ (arabic semicolon)': 162,
  '#': 163,
  $: 164,
  ù: 165,
  'page backward': 166,
  'page forward': 167,
  refresh: 168,
  'closing paren (AZERTY)': 169,
  '*': 170,
  '~ + * key': 171,
  'home key': 172,
  'minus (firefox), mute/unmute': 173,
  'decrease volume level': 174,
  'increase volume level': 175,
  next: 176,
  previous: 177,
  stop: 178,
  'play/pause': 179,
  'e-mail': 180,
  'mute/unmute (firefox)': 181,
  'decrease volume level (firefox)': 182,
  'increase volume level (firefox)': 183,
  'semi-colon / ñ': 186,
  '=': 187,
  comma: 188,
  '-': 189,
  period: 190,
  slash: 191,
  backquote: 192,
  '?, / or °': 193,
  'numpad period (chrome)': 194,
  'open bracket': 219,
  'back slash': 220,
  'close bracket': 221,
  'single quote / ø / ä': 222,
  '`': 223,
  'left or right ⌘ key (firefox)': 224,
  altgr: 225,
  '< /git >, left back slash': 226,
  'GNOME Compose Key': 230,
  ç: 231,
  XF86Forward: 233,
  XF86Back: 234,
  alphanumeric: 240,
  'hiragana/katakana': 242,
  'half-width/full-width': 243,
  kanji: 244,
  'unlock trackpad (Chrome/Edge)': 251,
  'toggle touchpad': 255,
}

/** Shortcut keys that stand for several keys or for the mouse. They are shown to the user but match no event. */
export const PSEUDO_KEYS = {
  '0-9': true,
  arrows: true,
  mousedown: true,
  mousewheel: true,
  arrowUpDown: true,
  'hold space': true,
  arrowLeftRight: true,
} as const

export const MODIFIER_FLAGS = { alt: 'altKey', ctrl: 'ctrlKey', meta: 'metaKey', shift: 'shiftKey' } as const

export type KeyName = keyof typeof KEY_CODES | keyof typeof PSEUDO_KEYS
export type ModifierFlag = (typeof MODIFIER_FLAGS)[ModifierName]
export type ModifierEvent = Readonly<Record<ModifierFlag, boolean>>
type ModifierName = keyof typeof MODIFIER_FLAGS
/** "ctrl/meta": the second one counts on Apple platforms. */
export type Modifier = ModifierName | `${ModifierName}/${ModifierName}`

const ALL_FLAGS: readonly ModifierFlag[] = Object.values(MODIFIER_FLAGS)

/** What a key is called on screen; others go by their own name. */
export const KEY_DISPLAY_SYMBOLS: Readonly<Record<string, string | readonly string[]>> = {
  metaKey: '⌘',
  altKey: 'alt',
  ctrlKey: 'ctrl',
  shiftKey: 'shift',
  escape: 'esc',
  arrowUp: '↑',
  arrowDown: '↓',
  arrowLeft: '←',
  arrowRight: '→',
  arrows: ['←', '→', '↑', '↓'],
  arrowUpDown: ['↑', '↓'],
  arrowLeftRight: ['←', '→'],
  'open bracket': '[',
  'close bracket': ']',
  copy: 'c',
  paste: 'v',
}

/** Modifiers without a key, held during a gesture. */
export interface ModifierShortcut {
  readonly modifiers: readonly (ModifierFlag | undefined)[]
  getFormattedKeys(): readonly string[]
}

export interface KeyboardShortcut extends ModifierShortcut {
  readonly key: KeyName
  /** True for a pseudo key, absent for a name that no table knows. */
  readonly keyCode: number | true | undefined
  getFormattedModifiers(): readonly string[]
}

export function formatKeyName(name: string): string | readonly string[] {
  // That is what is written on it there.
  if (name === 'backspace' && isApplePlatform()) return 'delete'
  return (Object.hasOwn(KEY_DISPLAY_SYMBOLS, name) && KEY_DISPLAY_SYMBOLS[name]) || name
}

function resolveModifier(modifier: Modifier): ModifierFlag | undefined {
  const [elsewhere, onApple = elsewhere] = modifier.split('/')
  const name = (isApplePlatform() ? onApple : elsewhere) as ModifierName
  UnexpectedError.assertSentry(Object.hasOwn(MODIFIER_FLAGS, name), `(shortcut) Unknown modifier key [${modifier}]`)
  return MODIFIER_FLAGS[name]
}

export function defineModifiers(...names: Modifier[]): ModifierShortcut {
  const modifiers = names.map(resolveModifier)
  const formatted = modifiers.flatMap((flag) => formatKeyName(flag ?? ''))
  return { modifiers, getFormattedKeys: () => formatted }
}

const ALL_CODES: Readonly<Record<string, number | true>> = { ...PSEUDO_KEYS, ...KEY_CODES }

export function defineShortcut(key: KeyName, ...names: Modifier[]): KeyboardShortcut {
  const { modifiers, getFormattedKeys: getFormattedModifiers } = defineModifiers(...names)
  const keyCode = Object.hasOwn(ALL_CODES, key) ? ALL_CODES[key] : undefined
  UnexpectedError.assertSentry(keyCode !== undefined, `(shortcut) Unknown keyboard key [${key}]`)
  const formatted = [...getFormattedModifiers(), formatKeyName(key)].flat()
  return { key, modifiers, keyCode, getFormattedModifiers, getFormattedKeys: () => formatted }
}

export function defineKeyShortcut(key: KeyName): KeyboardShortcut {
  return defineShortcut(key)
}

type KeyEvent = ModifierEvent & Pick<KeyboardEvent, 'keyCode'> & Partial<Pick<KeyboardEvent, 'key'>>

export function keyCodeMatches(keyCode: number, key: KeyName): boolean {
  return Object.hasOwn(KEY_CODES, key) && KEY_CODES[key as keyof typeof KEY_CODES] === keyCode
}

/** Others may be held too. Flags that are missing count as not held. */
export function hasModifiers(
  event: Partial<ModifierEvent>,
  { modifiers }: Pick<ModifierShortcut, 'modifiers'>,
): boolean {
  return modifiers.every((flag) => flag !== undefined && event[flag])
}

export function hasExactModifiers(event: ModifierEvent, { modifiers }: Pick<ModifierShortcut, 'modifiers'>): boolean {
  return ALL_FLAGS.every((flag) => event[flag] === modifiers.includes(flag))
}

/** Their codes are those of the number pad; elsewhere, each keyboard has these signs somewhere else. */
const SIGNS: { readonly [Name in KeyName]?: string } = { plus: '+', minus: '-' }

function typesSign({ key, ctrlKey, metaKey, altKey }: KeyEvent, shortcut: KeyboardShortcut): boolean {
  const hasModifier = ctrlKey || metaKey || altKey || shortcut.modifiers.length > 0
  return key !== undefined && key === SIGNS[shortcut.key] && !hasModifier
}

export function matchesShortcut(event: KeyEvent, shortcut: KeyboardShortcut): boolean {
  const isKey = keyCodeMatches(event.keyCode, shortcut.key) && hasExactModifiers(event, shortcut)
  return isKey || typesSign(event, shortcut)
}

export function matchesShortcutLoose(event: KeyEvent, shortcut: KeyboardShortcut): boolean {
  return keyCodeMatches(event.keyCode, shortcut.key) && hasModifiers(event, shortcut)
}

/** Sends a form from within a text. */
export const SUBMIT_SHORTCUT = defineShortcut('enter', 'ctrl/meta')
