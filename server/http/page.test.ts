import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import { expect, it } from 'vitest'
import { readSettings } from '../settings'
import { addPage } from './page'

const LIKE = 'AppleWebKit/605.1.15 (KHTML, like Gecko)'
const IPAD = `Mozilla/5.0 (iPad; CPU OS 18_4 like Mac OS X) ${LIKE} CriOS/140.0 Mobile/15E148 Safari/604.1`
const MAC = `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${LIKE} Version/18.4 Safari/605.1.15`
const CHROMIUM = `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${LIKE} Chrome/140.0.0.0 Safari/537.36`
const FIREFOX = 'Mozilla/5.0 (X11; Linux x86_64; rv:140.0) Gecko/20100101 Firefox/140.0'

it('keeps WebKit from freezing the page, but not from having a copy for a tab without a connection', async () => {
  const pageFolder = await mkdtemp(join(tmpdir(), 'page-'))
  await writeFile(join(pageFolder, 'index.html'), '<head></head>')
  const app = new Hono<{ Bindings: HttpBindings }>()
  addPage(app, { ...readSettings({}), pageFolder }, {})
  const ask = async (agent: string, headers: Record<string, string> = {}) => {
    const answer = await app.request('/documents/1', { headers: { 'User-Agent': agent, ...headers } })
    return { status: answer.status, keep: answer.headers.get('Cache-Control'), tag: answer.headers.get('ETag') ?? '' }
  }
  for (const agent of [CHROMIUM, FIREFOX]) expect(await ask(agent)).toEqual({ status: 200, keep: 'no-cache', tag: '' })
  for (const agent of [IPAD, MAC]) {
    expect(await ask(agent, { 'Sec-Fetch-Dest': 'document' })).toMatchObject({ status: 200, keep: 'no-store' })
    const copy = await ask(agent, { 'Sec-Fetch-Dest': 'iframe' })
    expect(copy).toMatchObject({ status: 200, keep: 'no-cache' })
    // The copy is still right, and takes on what this says.
    const again = { 'Sec-Fetch-Dest': 'iframe', 'If-None-Match': `W/${copy.tag}` }
    expect(await ask(agent, again)).toMatchObject({ status: 304, keep: 'no-store' })
  }
})
