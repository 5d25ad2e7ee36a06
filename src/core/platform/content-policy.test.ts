import { expect, test } from 'vitest'
import { contentPolicy } from './content-policy'

const rule = (policy: string, name: string) => policy.split('; ').find((text) => text.startsWith(`${name} `))

test('the page reaches itself and the services of its settings, nobody else', () => {
  const policy = contentPolicy({
    apiUrl: 'http://localhost:8080/api/v1',
    identityApiUrl: 'http://localhost:8080/identity/api/v1',
    sentryIngestHost: 'reports.example',
    clientId: 'pdf',
  })
  const services = 'http://localhost:8080 ws://localhost:8080 https://reports.example wss://reports.example'
  expect(rule(policy, 'connect-src')).toBe(`connect-src 'self' blob: data: ${services}`)
  expect(rule(policy, 'script-src')).toBe("script-src 'self' 'wasm-unsafe-eval'")
  expect(rule(contentPolicy({}), 'connect-src')).toBe("connect-src 'self' blob: data:")
})

test('files and pictures of drives are shown, but nothing that lies beside them is run', () => {
  const policy = contentPolicy({ onedriveClientId: 'pdf', gapiClientId: 'pdf' })
  const [pictures, files] = ['https://*.googleusercontent.com', 'https://*.sharepoint.com']
  expect(rule(policy, 'img-src')).toContain(pictures)
  expect(rule(policy, 'connect-src')).toContain(files)
  expect(rule(policy, 'script-src')).not.toMatch(/usercontent|sharepoint/)
})
