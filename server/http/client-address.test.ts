import { expect, it } from 'vitest'
import { clientAddress } from './client-address'

const addressOf = (forwarded: string) =>
  clientAddress(
    { headers: { 'x-forwarded-for': forwarded }, socket: {} as never },
    { isBehindProxy: true, publicUrl: 'https://plans.example' },
  )

it.each([
  { one: '2001:db8:1:2::7', other: '2001:db8:1:2:a:b:c:d', isSame: true },
  { one: '2001:db8::7', other: '2001:db8::9:0:0:7', isSame: true },
  { one: '2001:db8:1:2::7', other: '2001:db8:1:3::7', isSame: false },
  { one: '::ffff:192.0.2.1', other: '::ffff:192.0.2.2', isSame: false },
  { one: '192.0.2.1:40001', other: '192.0.2.1:40002', isSame: true },
  { one: '[2001:db8::7]:40001', other: '2001:db8::7', isSame: true },
])('takes $one and $other for one line: $isSame', ({ one, other, isSame }) => {
  expect(addressOf(one) === addressOf(other)).toBe(isSame)
})
