import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { endSlowRequests } from './slow-requests'

test('what drips is ended, and what flows is taken', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const http = createServer((request, response) => request.on('end', () => response.end('taken')))
  endSlowRequests(http)
  await once(http.listen(0), 'listening')

  const open = async (part: number) => {
    const socket = connect((http.address() as AddressInfo).port)
    const answer = new Promise<string>((resolve) => {
      socket.once('data', (data) => resolve(String(data)))
      socket.once('close', () => resolve('ended'))
      socket.on('error', () => undefined)
    })
    socket.write(`POST / HTTP/1.1\r\nHost: x\r\nContent-Length: ${3 * part}\r\n\r\n`)
    const [request] = (await once(http, 'request')) as [IncomingMessage]
    let come = 0
    request.on('data', ({ length }: Buffer) => (come += length))
    const send = async () => {
      const all = come + part
      socket.write(Buffer.alloc(part))
      await expect.poll(() => come).toBe(all)
    }
    return { answer, send }
  }
  const [dripping, flowing] = [await open(1), await open(2 ** 16)]
  await dripping.send()
  for (let minute = 0; minute < 2; minute++) {
    await flowing.send()
    vi.advanceTimersByTime(60_000)
  }
  await flowing.send()
  expect(await dripping.answer).toBe('ended')
  expect(await flowing.answer).toContain('taken')
  http.closeAllConnections()
  http.close()
})
