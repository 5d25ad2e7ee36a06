import { afterEach, beforeEach, expect, test, vi } from 'vitest'

beforeEach(() => vi.resetModules())
afterEach(() => vi.unstubAllGlobals())

async function keysOn(platform: string) {
  vi.stubGlobal('navigator', { userAgentData: { platform } })
  return import('./keys')
}

const event = (keyCode: number, ...flags: string[]) => ({
  keyCode,
  altKey: flags.includes('alt'),
  ctrlKey: flags.includes('ctrl'),
  metaKey: flags.includes('meta'),
  shiftKey: flags.includes('shift'),
})

test.each([
  ['macOS', 'metaKey', ['⌘', 'z']],
  ['Windows', 'ctrlKey', ['ctrl', 'z']],
])('undo on %s takes %s', async (platform, flag, keys) => {
  const { defineShortcut } = await keysOn(platform)
  const undo = defineShortcut('z', 'ctrl/meta')
  expect(undo.modifiers).toEqual([flag])
  expect(undo.getFormattedKeys()).toEqual(keys)
})

test('matches exactly or with more modifiers held', async () => {
  const { defineShortcut, matchesShortcut, matchesShortcutLoose } = await keysOn('Linux')
  const undo = defineShortcut('z', 'ctrl')
  const isMatch = (pressed: ReturnType<typeof event>) => [
    matchesShortcut(pressed, undo),
    matchesShortcutLoose(pressed, undo),
  ]
  expect(isMatch(event(90, 'ctrl'))).toEqual([true, true])
  expect(isMatch(event(90, 'ctrl', 'shift'))).toEqual([false, true])
  expect(isMatch(event(90))).toEqual([false, false])
  expect(isMatch(event(89, 'ctrl'))).toEqual([false, false])
})

test('groups of keys are shown but never match', async () => {
  const { defineShortcut, KEY_CODES, matchesShortcutLoose } = await keysOn('Linux')
  const arrows = defineShortcut('arrows')
  expect(arrows.getFormattedKeys()).toEqual(['←', '→', '↑', '↓'])
  expect(Object.values(KEY_CODES).some((code) => matchesShortcutLoose(event(code), arrows))).toBe(false)
  expect(Object.keys(KEY_CODES)).toHaveLength(170)
  expect(KEY_CODES).toMatchObject({ z: 90, 9: 57, numpad9: 105, f24: 135, 'toggle touchpad': 255 })
})

test('reports a key that no table knows', async () => {
  const { defineShortcut } = await keysOn('Linux')
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect(defineShortcut('any key' as 'a').keyCode).toBeUndefined()
  expect(log).toHaveBeenCalledTimes(1)
  log.mockRestore()
})
