import { expect, test } from 'vitest'
import {
  extendSelection,
  isAllSelected,
  NO_SELECTION,
  type Selection,
  selectOnly,
  selectRange,
  toggleSelected,
} from './selection'

const SHOWN = ['1', '2', '3', '4', '5', '6']
const of = (ids: string, anchor: string | null): Selection => ({ ids: new Set(ids), anchor })

test.each([
  ['a click chooses one alone', selectOnly(of('12', '2'), '4'), '4', '4'],
  ['a click on a chosen one lets go of all', selectOnly(of('12', '2'), '1'), '', null],
  ['Ctrl adds one', toggleSelected(of('1', '1'), '4'), '14', '4'],
  ['Ctrl lets go of one', toggleSelected(of('14', '4'), '4'), '1', null],
  ['Shift goes on from the last one', selectRange(of('2', '2'), '5', SHOWN), '2345', '5'],
  ['Shift goes upwards, and keeps the order of the list', selectRange(of('15', '5'), '2', SHOWN), '12345', '2'],
  ['Shift goes further up, and keeps it, too', selectRange(of('645', '4'), '2', SHOWN), '62345', '2'],
  ['Shift on a chosen one takes back', selectRange(of('2345', '5'), '3', SHOWN), '2', '2'],
  ['Shift without a beginning chooses one', selectRange(NO_SELECTION, '3', SHOWN), '3', '3'],
  ['Shift after the beginning was filtered out', selectRange(of('9', '9'), '3', SHOWN), '93', '3'],
  ['keys go on', extendSelection(of('2', '2'), '2', '3'), '23', '3'],
  ['keys come back', extendSelection(of('234', '4'), '4', '3'), '23', '3'],
])('%s', (_, { ids, anchor }, expected, expectedAnchor) => {
  expect([[...ids].join(''), anchor]).toEqual([expected, expectedAnchor])
})

test('all are chosen in whatever order', () => {
  expect(isAllSelected(of('312', '2'), ['1', '2', '3'])).toBe(true)
  expect(isAllSelected(of('319', '9'), ['1', '2', '3'])).toBe(false)
})
