import { createHash, createHmac } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'

const KEY = 'stand-in'
const SECRET = 'a/secret+key'

const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex')
const seal = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest()

/** Whether the request is signed with the secret, word for word as the protocol wants it */
function isSigned({ method = '', url = '', headers }: IncomingMessage): boolean {
  const pattern = /^AWS4-HMAC-SHA256 Credential=([^,]+), SignedHeaders=([^,]+), Signature=(\w+)$/
  const [, credential = '', names = '', signature] = pattern.exec(headers.authorization ?? '') ?? []
  const [key, date = '', region = '', service = '', end = ''] = credential.split('/')
  const [path = '', query = ''] = url.split('?')
  const request = [
    method,
    path,
    query
      .split('&')
      .filter(Boolean)
      .map((pair) => (pair.includes('=') ? pair : `${pair}=`))
      .sort()
      .join('&'),
    ...names.split(';').map((name) => `${name}:${headers[name]}`),
    '',
    names,
    headers['x-amz-content-sha256'],
  ].join('\n')
  const scope = [date, region, service, end].join('/')
  const text = ['AWS4-HMAC-SHA256', headers['x-amz-date'], scope, sha256(request)].join('\n')
  const secret = [date, region, service, end].reduce<string | Buffer>(seal, `AWS4${SECRET}`)
  return key === KEY && seal(secret, text).toString('hex') === signature
}

/** Keeps objects as an object store does, as far as this server asks; lists them one by one. */
export async function startStandInStore() {
  const objects = new Map<string, { bytes: Buffer; changed: Date }>()
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const bytes = Buffer.concat(chunks)
    const answer = (status: number, content?: Buffer | string) => response.writeHead(status).end(content)
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://store')
    const name = pathname.replace(/^\/files\/?/, '')
    if (!isSigned(request)) return answer(403)
    if (request.method === 'PUT') {
      if (request.headers['x-amz-content-sha256'] !== sha256(bytes)) return answer(400)
      objects.set(name, { bytes, changed: new Date() })
      return answer(200)
    }
    if (request.method === 'DELETE') return answer(objects.delete(name) ? 204 : 404)
    if (!name) {
      const names = [...objects.keys()]
      const at = Number(searchParams.get('continuation-token') ?? 0)
      const object = objects.get(names[at] ?? '')
      const entry = object
        ? `<Contents><Key>${names[at]}</Key><LastModified>${object.changed.toISOString()}</LastModified></Contents>`
        : ''
      const next = at + 1 < names.length ? `<NextContinuationToken>${at + 1}</NextContinuationToken>` : ''
      return answer(200, `<ListBucketResult>${entry}${next}</ListBucketResult>`)
    }
    const object = objects.get(name)
    if (!object) return answer(404)
    const [, from, to] = /^bytes=(\d+)-(\d+)$/.exec(request.headers.range ?? '') ?? []
    return from ? answer(206, object.bytes.subarray(Number(from), Number(to) + 1)) : answer(200, object.bytes)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  return {
    objects,
    address: `s3+http://${KEY}:${encodeURIComponent(SECRET)}@127.0.0.1:${port}/files?region=here`,
    stop: () => new Promise((resolve) => server.close(resolve)),
  }
}
