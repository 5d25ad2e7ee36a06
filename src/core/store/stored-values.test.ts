import { expect, it } from 'vitest'
import { isFlag, isText } from '../values/checks'
import { likeStart, parseStored, recordParser, soundRecords } from './stored-values'

const START = { entries: {}, list: [] as string[], name: 'new', menu: { isOpen: false, point: null } }

it.each([
  ['all', { entries: { a: 1 }, list: ['x'], name: 'mine', menu: { isOpen: true, point: 3 }, later: 1 }, 0],
  ['what is there', { name: 'mine', menu: { isOpen: true } }, 0],
  ['what makes sense', { entries: [], list: {}, name: 'mine', menu: { isOpen: 'x', point: 3 } }, 3],
  ['nothing of another kind', 'text', 1],
])('takes over %s, and the rest begins anew', (_, stored, count) => {
  const { value, leftOut } = parseStored((all) => likeStart(START, all), stored)
  expect(leftOut).toHaveLength(count)
  expect(Object.keys(value ?? {})).toEqual(expect.arrayContaining(Object.keys(START)))
  if (typeof stored !== 'string') expect(value?.name).toBe('mine')
  // Then nothing has to be saved.
  if ('later' in Object(stored)) expect(value).toBe(stored)
})

it('keeps each record that makes sense, without fields that make none', () => {
  const parse = recordParser<{ id: string; isDone?: boolean }>({ id: isText, isDone: isFlag }, 'id')
  const good = { id: 'a', isDone: true, more: 1 }
  const stored = { a: good, b: { id: 'b', isDone: 'yes' }, c: { id: 3 }, d: null, e: 'x' }
  const { value, leftOut } = parseStored((all) => soundRecords(all as Record<string, typeof good>, parse), stored)
  expect(value).toEqual({ a: good, b: { id: 'b' } })
  expect(leftOut).toHaveLength(5)
  const allGood = { a: good }
  expect(soundRecords(allGood, parse)).toBe(allGood)
})

it('sets aside what can’t be parsed at all', () => {
  const fail = () => {
    throw new Error('unexpected')
  }
  expect(parseStored(fail, 'stored')).toEqual({ value: undefined, leftOut: ['stored'] })
})
