import { hasFields, isText } from '@/core/values/checks'
import { MachineBusy } from '../files/worker-pool'
import { type Call, forAccounts, forEverybody, type Routes } from '../http/call'
import { ApiFailure, invalid, isNoRoom } from '../http/failures'
import { createLimit } from '../http/limits'
import { readData, receiveUpload } from '../http/uploads'

const MAX_FILE = 100 * 2 ** 20

const isQuestion = hasFields({ from: isText, to: isText })

const nameSize = (failure: unknown) => {
  const isTooLarge = failure instanceof ApiFailure && failure.status === 413
  return isTooLarge ? invalid('The file is too large to be converted.', { errorCode: 'Invalid' }) : failure
}

async function convert(call: Call, person: string): Promise<Response> {
  const { files, converter } = call
  return receiveUpload(call, async (file, fields) => {
    const { from, to } = readData<{ from: string; to: string }>(fields, isQuestion)
    if (!converter.can(from, to)) throw invalid('This can’t be converted here.', { errorCode: 'Unsupported' })
    const { path } = await files.receive(file, MAX_FILE).catch((failure: unknown) => {
      throw nameSize(failure)
    })
    try {
      const { bytes, type } = await converter.convert(path, from, to, person, call.request.signal)
      return new Response(new Uint8Array(bytes), { headers: { 'Content-Type': type } })
    } catch (failure) {
      if (call.request.signal.aborted) throw invalid('Nobody waits for it any more.')
      if (failure instanceof ApiFailure || isNoRoom(failure)) throw failure
      console.error('A conversion failed:', (failure as Error).message)
      const errorMessage =
        failure instanceof MachineBusy ? `${failure.message} Trying again may help.` : 'It could not be read.'
      throw new ApiFailure(422, { errorMessage })
    } finally {
      await files.discard(path)
    }
  })
}

const ofAccounts = createLimit(60, 60)
/** An office may share one address. */
const ofStrangers = createLimit(30, 60)

export const conversionRoutes: Routes = {
  'POST /api/v1/documents/convert': forAccounts((call) => {
    ofAccounts.take(call.caller.id)
    return convert(call, call.caller.id)
  }),
  'POST /api/v1/documents/convert/public': forEverybody((call) => {
    ofStrangers.take(call.address || 'strangers')
    return convert(call, call.address)
  }),
}
