import { describe, expect, it } from 'vitest'
import { getAtPath, indexBy, setAtPath, statePath } from './state-paths'

describe('state paths', () => {
  it('copy what lies on the path and share the rest', () => {
    const root = { a: { b: 1 }, other: {} }
    const next = setAtPath(root, 'a.c', 2)
    expect(next).toEqual({ a: { b: 1, c: 2 }, other: {} })
    expect(next.other).toBe(root.other)
    expect(root).toEqual({ a: { b: 1 }, other: {} })
    expect(setAtPath({}, ['x', 'y', 'z'], 1)).toEqual({ x: { y: { z: 1 } } })
  })

  it.each([
    [{ a: 0 }, 0],
    [{ a: null }, null],
    [undefined, undefined],
    [{ a: { b: 'end' } }, 'end'],
  ])('end at the first empty value: %o', (root, expected) => {
    expect(getAtPath(root, 'a.b')).toBe(expected)
  })

  it('may depend on arguments', () => {
    const [get, set, update] = statePath<string, [id: string]>((id) => ['canvasTools', id])
    const state = set({}, 'ink', 'pen')
    expect(
      get(
        update(state, 'ink', (tool) => `${tool}cil`),
        'ink',
      ),
    ).toBe('pencil')
  })
})

it('indexes the later of two items with one key, and none without a key', () => {
  const items = [
    { id: 'a', n: 1 },
    { id: '', n: 2 },
    { id: 'a', n: 3 },
  ]
  expect(
    indexBy(
      items,
      (item) => item.id,
      (item) => item.n,
    ),
  ).toEqual({ a: 3 })
})
