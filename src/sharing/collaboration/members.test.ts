import { expect, test } from 'vitest'
import { compactText, listMembers, memberKey, searchTextOf, sortActiveMembers, sortMembers } from './members'

const person = (id: string, fields = {}) => ({ id, firstName: id, ...fields })
const users = { ann: person('ann'), ben: person('ben'), cleo: person('cleo'), dan: person('dan'), eve: person('eve') }
const viewer = (userId: string, connectionId: string) => ({ userId, connectionId })
// The user is here in two windows; somebody of whom the document knows nothing has just come.
const viewers = [viewer('ben', 'b1'), viewer('dan', 'd1'), viewer('ben', 'b2'), viewer('stranger', 's1')]
const situation = {
  viewers,
  presenting: [viewer('ben', 'b2')],
  lastFollowed: undefined as string | undefined,
  mine: 'b1',
  ownerId: 'eve',
  hasMarkups: (id: string) => id === 'cleo',
}
const keys = (members: Parameters<typeof sortMembers>[0]) => members.map(memberKey)

test('each window of a person counts; the user, the owner and who is here come first', () => {
  expect(keys(sortMembers(listMembers(users, viewers), situation))).toEqual([
    'ben b1',
    'eve ',
    'dan d1',
    'ben b2',
    'cleo ',
    'ann ',
  ])
})

test('who presents stands in front, and after them whom the user has followed', () => {
  const members = listMembers(users, viewers)
  expect(keys(sortActiveMembers(members, situation))).toEqual(['ben b2', 'ben b1', 'dan d1'])
  expect(keys(sortActiveMembers(members, { ...situation, lastFollowed: 'd1' }))).toEqual(['ben b2', 'dan d1', 'ben b1'])
})

test('people are found by name and address, those without either as anonymous', () => {
  const ann = searchTextOf({ user: { id: '1', firstName: 'Ann', lastName: 'Lee', email: 'a@x.example' } })
  expect(ann).toContain(compactText('ann lee'))
  expect(ann).toContain(compactText('a@X'))
  expect(searchTextOf({ user: { id: '2' } })).toBe(compactText('Anonymous'))
})
