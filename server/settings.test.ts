import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { findDoubts, readSettings } from './settings'

const folder = mkdtempSync(join(tmpdir(), 'quillory-'))
const read = (environment: NodeJS.ProcessEnv) => readSettings({ DATA_FOLDER: folder, ...environment })

it.each([
  ['PORT', 'http'],
  ['PUBLIC_URL', 'pdf.firm.example'],
  ['PUBLIC_URL', 'https://firm.example/pdf'],
  ['BEHIND_PROXY', 'nginx'],
  ['DATA_FOLDER', '/dev/null/data'],
  ['DATABASE_URL', 'postgres://office:gehe/im@host/plans'],
  ['DATABASE_URL', 'localhost'],
  ['FILES_URL', 's3://KEY:gehe%im@host/bucket'],
  ['FILES_URL', 's3://KEY:12/gehe@host/bucket'],
  ['FILES_URL', 'https://KEY:geheim@host/bucket'],
  ['FILES_URL', 's3://host/bucket'],
  ['SMTP_URL', 'mail.firm.example:587'],
  ['SMTP_URL', 'smtp://office:gehe#im@mail.firm.example'],
  ['MAIL_FROM', 'Office'],
  ['PAGE_ORIGINS', 'https://a.example, https://b.example'],
  ['REDIRECT_HOSTS', 'https://firm.example'],
  ['REDIRECT_HOSTS', 'a.example,b.example'],
  ['STAFF_EMAIL_DOMAIN', '@firm.example'],
  ['SUPPORT_URL', 'firm.example/help'],
])('names %s where it makes no sense, and says nothing of what it holds: %s', (name, text) => {
  expect(() => read({ [name]: text })).toThrow(new RegExp(`^${name}: (?!.*geh)`))
})

it('takes what databases, mail servers and browsers understand', () => {
  const right = {
    PORT: '4173\r',
    BEHIND_PROXY: 'True',
    DATABASE_URL: 'postgres://office:50%off@host/plans',
    SMTP_URL: 'smtp:host:25',
    ADD_ON_ORIGINS: '* https://mail.example//',
    PAGE_ORIGINS: 'null',
    SUPPORT_URL: 'tel:+4930123',
  }
  expect(read(right)).toMatchObject({ port: 4173, isBehindProxy: true, addOnOrigins: '* https://mail.example' })
})

it('takes what works, and an empty setting for none', () => {
  const right = {
    PORT: '',
    DATABASE_URL: 'postgres://office:se%2Fcret@/plans?host=/run/postgresql',
    FILES_URL: 's3+http://KEY:SE%2FCRET@127.0.0.1:9000/bucket?region=eu',
    SMTP_URL: 'smtps://office%40firm.example:secret@mail.firm.example?tls.rejectUnauthorized=false',
    MAIL_FROM: 'Office <office@firm.example>',
    PAGE_ORIGINS: 'capacitor://localhost https://app.example/',
    SUPPORT_URL: 'mailto:office@firm.example',
  }
  expect(read(right)).toMatchObject({ port: 4173, pageOrigins: ['capacitor://localhost', 'https://app.example'] })
  expect(findDoubts(read(right))).toEqual([])
  expect(findDoubts(read({ PUBLIC_URL: 'http://pdf.firm.example' }))[0]).toContain('https')
  rmSync(folder, { recursive: true, force: true })
})
