import { expect, test, vi } from 'vitest'
import { createAppConfig, isOutsideMakerDomain, selectEnvironment } from './environment'

test.each([
  ['preprod', 'https://test.local', 'preprod'],
  ['staging', 'https://pdf.live.example', 'production'],
  ['toString', 'https://test.local', 'production'],
  [null, 'https://test.local', 'production'],
])('"%s" at %s selects %s', (wanted, origin, name) => {
  expect(selectEnvironment(wanted, isOutsideMakerDomain(origin, 'live.example'))).toBe(name)
})

test('a page can bring its own values along, and missing ones are named', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const config = createAppConfig('preprod', { apiUrl: 'http://localhost/api/v1' })
  expect(config.env).toBe('preprod')
  expect(config.assert(['apiUrl', 'googleFontsApiKey'])).toEqual(['http://localhost/api/v1', undefined])
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('"googleFontsApiKey" does not exist'))
  warn.mockRestore()
})
