import { expect, test } from 'vitest'
import {
  fieldValidators,
  validateEmail,
  validateLength,
  validateMaxLength,
  validateMinValue,
  validateNotBlank,
  validateNumberPattern,
  validateOptionalEmail,
  validateRange,
  validateRequired,
  validateUrl,
} from './validators'

test.each([
  [validateEmail('mara@example'), undefined],
  [validateEmail('mara@lind@example.com'), 'is not a valid email'],
  [validateEmail('mara', (value) => `${value}?`), 'mara?'],
  [validateOptionalEmail(''), undefined],
  [validateNumberPattern(''), undefined],
  [validateNumberPattern('-.5'), undefined],
  [validateNumberPattern('1.'), 'not a number'],
  [validateNumberPattern('12a'), 'not a number'],
  [validateRange(1, 10)(0), 'min. 1'],
  [validateRange(1, 10)('x'), 'min. 1'],
  [validateRange(1, 10)(11), 'max. 10'],
  [validateRange(1, 10)('10'), undefined],
  [validateMinValue(0)(0), undefined],
  [validateMinValue(0, undefined, false)(0), 'Min value is 0'],
  [validateMinValue(0)('x'), 'Not a number'],
  [validateLength(2, 3)('a'), 'should have between 2 and 3 characters'],
  [validateMaxLength(2, (max) => `${max}!`)('abc'), '2!'],
  [validateMaxLength(2)(1234), undefined],
  [validateNotBlank('  '), 'cannot be blank'],
  [validateNotBlank(''), undefined],
  [validateRequired([]), 'required'],
  [validateRequired(' '), 'required'],
  [validateRequired(0), 'required'],
  [validateUrl('example.com'), undefined],
  [validateUrl('example.com', true), 'Invalid URL'],
  [validateUrl('https://example.com/a', true), undefined],
  [validateUrl('not an address'), 'Invalid URL'],
])('%s', (message, expected) => {
  expect(message).toBe(expected)
})

test('the first message of a list counts', () => {
  const { onChange } = fieldValidators({ validate: [validateRequired, validateMaxLength(2)] })
  expect(['', 'ab', 'abc'].map((value) => onChange({ value }))).toEqual([
    'required',
    undefined,
    'cannot be longer than 2 characters',
  ])
})
