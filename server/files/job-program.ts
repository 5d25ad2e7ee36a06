import { Worker } from 'node:worker_threads'

// The work is done in a thread, so that this one hears at once when the server has ended.
const [program = '', engine, ...fonts] = process.argv.slice(2)
const worker = new Worker(program, { workerData: { engine, fonts } })
process.on('message', (job) => worker.postMessage(job))
process.on('disconnect', () => process.exit())
worker.on('message', (answer) => process.send?.(answer))
worker.on('error', (failure) => {
  console.error('A file was too much:', failure)
  process.exit(1)
})
