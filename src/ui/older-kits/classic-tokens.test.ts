import { expect, test } from 'vitest'
import { DESIGN_TOKENS } from './classic-tokens'

test('the classic style sheet has its own names for the same look', () => {
  expect(Object.keys(DESIGN_TOKENS)).toHaveLength(88)
  expect(DESIGN_TOKENS).toMatchObject({
    '---spacing-extra-extra-extra-large': '-256px',
    '--width-9': '2048px',
    '--height-7-padded': '544px',
    '--grey-8': '#15191F',
    '--danger': '#E6563D',
  })
})
