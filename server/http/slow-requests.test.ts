import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { expect, test } from 'vitest'
import { endSlowRequests } from './slow-requests'

test('what drips is ended, and what flows is taken', async () => {
  const http = createServer((request, response) => request.resume().on('end', () => response.end('taken')))
  endSlowRequests(http, 400)
  await once(http.listen(0), 'listening')
  const send = async (bytes: number, times: number) => {
    const socket = connect((http.address() as AddressInfo).port)
    socket.on('error', () => undefined)
    socket.write(`POST / HTTP/1.1\r\nHost: x\r\nContent-Length: ${bytes * times}\r\n\r\n`)
    const answer = Promise.race([once(socket, 'data').then(String), once(socket, 'close').then(() => 'ended')])
    for (let i = 0; i < times && !socket.destroyed; i++) {
      socket.write(Buffer.alloc(bytes))
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
    return answer
  }
  const answers = await Promise.all([send(1, 40), send(2 ** 16, 40)])
  expect(answers).toEqual(['ended', expect.stringContaining('taken')])
  http.closeAllConnections()
  http.close()
})
