import type { Readable } from 'node:stream'
import busboy from 'busboy'
import type { Check } from '@/core/values/checks'
import type { Call } from './call'
import { invalid } from './failures'

export const MAX_FILE = 2 ** 30

/** Takes the first file of a form, as it comes in, with the fields that stand before it. */
export function receiveUpload<T>(
  { request, incoming }: Pick<Call, 'request' | 'incoming'>,
  take: (file: Readable, fields: ReadonlyMap<string, string>) => Promise<T>,
): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const fields = new Map<string, string>()
    let taken: Promise<T> | undefined
    let form: busboy.Busboy
    try {
      form = busboy({
        headers: { 'content-type': request.headers.get('content-type') ?? '' },
        limits: { files: 1, fields: 20, fieldSize: 2 ** 16 },
      })
    } catch {
      reject(invalid('A file was expected.'))
      return
    }
    form.on('field', (name, value) => fields.set(name, value))
    const damaged = () => reject(invalid('The upload is damaged.'))
    form.on('file', (_name, file) => {
      // It may break before anybody reads it.
      file.on('error', () => undefined)
      taken = take(file, fields)
      // Whoever refuses a file doesn't read it to its end.
      taken.catch((failure: unknown) => {
        incoming.unpipe(form)
        incoming.resume()
        if (form.errored) damaged()
        else reject(failure)
      })
    })
    form.on('error', damaged)
    form.on('close', () => (taken ? taken.then(resolve, reject) : reject(invalid('A file was expected.'))))
    // A connection that breaks mustn't look like the file's end.
    incoming.on('error', (failure) => form.destroy(failure))
    incoming.pipe(form)
  })
}

/** What the form says of its file, if it is what the check wants */
export function readData<T>(fields: ReadonlyMap<string, string>, check: Check): T {
  let data: unknown
  try {
    data = JSON.parse(fields.get('data') ?? '')
  } catch {
    data = undefined
  }
  if (!check(data)) throw invalid('The request has another form than expected.')
  return data as T
}
