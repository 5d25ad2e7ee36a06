import { expect, it } from 'vitest'
import { decodeText } from './encodings'

it.each([
  ['UTF-8', '4772c3b6c39f65', 'Größe'],
  ['UTF-8 that was cut', '4772c3b6c39f652c2048c3b668652c204cc3a46e6765e282', 'Größe, Höhe, Länge\ufffd'],
  ['windows-1252', '4772f6df653b50726569730a33206db33b31322080', 'Größe;Preis\n3 m³;12 €'],
  ['windows-1252', '444553435249c7c34f3b5155414e544944414445', 'DESCRIÇÃO;QUANTIDADE'],
  ['windows-1251', 'd2eee2e0f03bd6e5ede0', 'Товар;Цена'],
  ['KOI8-R', 'e4cfc7cfd7cfd2', 'Договор'],
  ['Shift_JIS', '8369838983712c88ea9594', 'ナラヒ,一部'],
  ['Shift_JIS', '956996bc2c909497ca', '品名,数量'],
  ['GBK', 'd0d5c3fb2cb5d8d6b7', '姓名,地址'],
  ['Big5', 'a96da6572ca661a77d', '姓名,地址'],
  ['EUC-KR', 'c0ccb8a72cc1d6bcd2', '이름,주소'],
  ['UTF-16 with its mark', 'fffe4700f6002c003100', 'Gö,1'],
  ['UTF-16 without', '4700f6002c003100', 'Gö,1'],
  ['UTF-16 without, the other way round', '004700f6002c0031', 'Gö,1'],
])('reads a file in %s: %s', (_name, bytes, text) => {
  expect(decodeText(Buffer.from(bytes, 'hex'))).toBe(text)
})

it('believes a page that names its encoding, unless it is plainly another one', () => {
  expect(decodeText(Buffer.from('e9e8', 'hex'), 'windows-1253')).toBe('ιθ')
  expect(decodeText(Buffer.from('é'), 'windows-1253')).toBe('é')
  expect(decodeText(Buffer.from('636166e9', 'hex'), 'no-such-thing')).toBe('café')
})
