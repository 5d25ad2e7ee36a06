import { expect, test } from 'vitest'
import { readContent } from './content'

const latin1 = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))

test('reads numbers however they are written', () => {
  const content = '12 -7 0.25 -.5 3. +4 --5 1-2 0.1234567890123456 0.000001 .1 m'
  const [operation] = readContent(latin1(content))
  expect(operation?.operands).toEqual([12, -7, 0.25, -0.5, 3, 4, -5, 1, 0.1234567890123456, 0.000001, 0.1])
  expect(Array.from(readContent(latin1('1 . m 2 -')), ({ operator }) => operator)).toEqual(['.', 'm', '-'])
})
