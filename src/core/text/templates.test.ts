import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { buildPageNumberTemplate, dateToken, type PageNumberChoice, renderPageTemplate } from './templates'

beforeEach(() => vi.useFakeTimers({ now: new Date(2024, 0, 5) }))
afterEach(() => vi.useRealTimers())

test.each([
  ['{{ page | number: "roman-upper", 1, "page-n-of-p" }}', 'Page IV of XII'],
  ['{{page|bates:"000100","ABC-"}} / {{page}}', 'ABC-000103 / 4'],
  [`${dateToken('MMM DD, YYYY')}, ${dateToken('DD/MM/YYYY')}`, 'Jan 05, 2024, 05/01/2024'],
  [`${dateToken('YYYY-MM-DD hh:mm A')}, ${dateToken('soon')}`, '2024-01-05 12:00 AM, 01/05/2024'],
  ['{{ page.num }}{{ author | formatDate: "YYYY-MM-DD" }}{{ page number }}', ''],
  ['{{ page | number: "decimal", 10 | nonsense }} {plain}', '13 {plain}'],
  [
    '{{ page | number: "decimal", 1, "custom", "{n} | a:b" }}',
    '{{ page | number: "decimal", 1, "custom", "{n} | a:b" }}',
  ],
  ['{{ page | number: not json }}', '4'],
])('%s renders as %s', (template, text) => {
  expect(renderPageTemplate(template, 4, 12)).toBe(text)
})

const choice: PageNumberChoice = {
  numberStyle: 'decimal',
  prefix: 'none',
  customPrefix: '',
  startAt: 1,
  batesStartNumber: '000099',
  batesPrefix: '',
  batesSuffix: '',
}

test('whatever the user types into a label comes out as typed', () => {
  const custom = '"{n}" | of {p} \\ :'
  const template = buildPageNumberTemplate({ ...choice, prefix: 'custom', customPrefix: custom })
  expect(renderPageTemplate(template, 4, 12)).toBe('"4" | of 12 \\ :')
  const bates = buildPageNumberTemplate({ ...choice, numberStyle: 'bates', batesSuffix: '}}"' })
  expect(renderPageTemplate(bates, 2, 12)).toBe('000100}}"')
})
