import { expect, test } from 'vitest'
import { splitAtFound, toSearchText } from './search-text'

test.each([
  ['BÜRGSCHAFT', 'Bu\u0308rgschaft', true],
  ['istanbul', 'İSTANBUL', true],
  ['ISTANBUL', 'ıstanbul', true],
  ['strasse', 'Hauptstraße', true],
  ['ΟΔΟΣ', 'Οδοστρώματα', true],
  ['のカード', 'のガード', false],
  ['का', 'की', false],
  ["l'hôtel", 'L’hôtel', true],
  ['’s', "Ann's", true],
  ['"Plan A" - 5\'', 'Der „Plan A“ – 5′', true],
  ["5'", '5″', false],
  ['5-', '5*', false],
  ['Grundriss', 'Grund\u00adriss', true],
])('a search for %s in %s: %s', (search, text, isFound) => {
  expect(toSearchText(text).includes(toSearchText(search))).toBe(isFound)
})

test.each([
  ['Die Bu\u0308rgschaft, bürgen', 'BÜRG', ['Die ', 'Bu\u0308rg', 'schaft, ', 'bürg', 'en']],
  ['Maße', 's', ['Ma', 'ß', 'e']],
  ['Caf\u0065\u0301 1', 'é', ['Caf', 'e\u0301', ' 1']],
  ['“Ann’s” plan', 'ann\'s"', ['“', 'Ann’s”', ' plan']],
  ['Plan', 'x', ['Plan']],
  ['Plan', '', ['Plan']],
])('%s is cut around %s', (text, search, pieces) => {
  expect(splitAtFound(text, search)).toEqual(pieces)
})
