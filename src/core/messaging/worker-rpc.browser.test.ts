import { afterEach, expect, test, vi } from 'vitest'
import { isConnectionFailure, UnexpectedError } from '../errors'
import { createRpcClient, createWorkerClient, type ServerOptions, serveWorkerRpc, withRpcOverrides } from './worker-rpc'

const methods = {
  wait: async (ms: number) => {
    await new Promise((resolve) => setTimeout(resolve, ms))
    return ms
  },
  uncloneable: () => () => undefined,
  fail: () => {
    throw 'a text'
  },
  bytes: {
    withOptions(length: number): [Uint8Array<ArrayBuffer>, StructuredSerializeOptions] {
      const bytes = new Uint8Array(length)
      sent.push(bytes)
      return [bytes, { transfer: [bytes.buffer] }]
    },
  },
}
const sent: Uint8Array[] = []
const stops: (() => void)[] = []

function connect(service = 'test', options: ServerOptions = {}) {
  const { port1, port2 } = new MessageChannel()
  port1.start()
  port2.start()
  stops.push(serveWorkerRpc(methods, service, { ...options, interface: port1 }))
  stops.push(() => port1.close())
  return { client: createRpcClient<typeof methods>(() => port2, 'test'), port: port2 }
}

afterEach(() => {
  for (const stop of stops.splice(0)) stop()
})

test('answers each call with its own result, whichever is ready first', async () => {
  const { client, port } = connect()
  stops.push(serveWorkerRpc({ wait: () => 'a stranger' }, 'other', { interface: port }))
  expect(await Promise.all([client.wait(30), client.wait(1)])).toEqual([30, 1])
})

test('hands buffers over both ways instead of copying them', async () => {
  const { client } = connect()
  expect(await client.bytes(8)).toHaveLength(8)
  expect(sent.at(-1)?.byteLength).toBe(0)
  const argument = new Uint8Array(4)
  await client.wait.withOptions([argument as never], [argument.buffer])
  expect(argument.byteLength).toBe(0)
})

test('a call always ends, also when its answer cannot be sent', async () => {
  const { client } = connect()
  await expect(client.uncloneable()).rejects.toMatchObject({ message: 'Failed to post worker response' })
  await expect(client.fail()).rejects.toMatchObject({ message: 'Unknown error' })
  await expect((client as unknown as { missing(): Promise<void> }).missing()).rejects.toMatchObject({
    message: 'Impossible: action not found',
  })
  await expect(client.wait((() => undefined) as never)).rejects.toMatchObject({
    message: 'Failed to send "wait" to the worker',
  })
  const broken = connect('test', {
    onError: () => {
      throw new Error('no mapping')
    },
  })
  await expect(broken.client.fail()).rejects.toMatchObject({
    message: 'Mapping a worker error failed (no mapping); the original error is the cause',
  })
})

function startWorker(script: string) {
  const worker = new Worker(URL.createObjectURL(new Blob([script], { type: 'text/javascript' })))
  stops.push(() => worker.terminate())
  return worker
}

const ECHO = `onmessage = ({ data }) => data.payload && postMessage({ id: data.id, source: 'echo', type: data.type, result: data.payload[0] })
setTimeout(() => postMessage({ type: '__READY__', source: 'echo' }), 20)`

test('starts the worker at the first call, and readies it before that is sent', async () => {
  const factory = vi.fn(() => worker)
  const order: unknown[] = []
  const client = createWorkerClient<{ echo(text: string): string }>(factory, 'echo', {
    onReady: async (endpoint, call) => order.push(await call(endpoint, 'echo', ['ready first'])),
  })
  expect(factory).not.toHaveBeenCalled()
  const worker = startWorker(ECHO)
  order.push(...(await Promise.all([client.echo('a'), client.echo('b')])))
  expect(order).toEqual(['ready first', 'a', 'b'])
})

test('a worker that never starts fails every call', async () => {
  const worker = startWorker('throw new Error("broken")')
  worker.addEventListener('error', (event) => event.preventDefault())
  const client = createWorkerClient<{ echo(): void }>(worker, 'echo')
  await expect(client.echo()).rejects.toThrow('Worker "echo" failed to load')
  await expect(client.echo()).rejects.toBeInstanceOf(UnexpectedError)
  expect(isConnectionFailure(await client.echo().catch((failure: unknown) => failure))).toBe(false)
})

test('a worker whose code never comes is a lost connection', async () => {
  const address = URL.createObjectURL(new Blob())
  URL.revokeObjectURL(address)
  const client = createWorkerClient<{ echo(): void }>(new Worker(address), 'echo')
  expect(isConnectionFailure(await client.echo().catch((failure: unknown) => failure))).toBe(true)
})

test('local versions stand in front of remote methods', async () => {
  const { client } = connect()
  const local = withRpcOverrides(client, { wait: async (ms: number) => (await client.wait(ms)) + 1, bytes: null })
  expect(await local.wait(1)).toBe(2)
  expect(local.load).toBe(client.load)
  expect(local.bytes).toBe(client.bytes)
})
