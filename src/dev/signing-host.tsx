import { useEffect, useState } from 'react'
import { signatureRoute } from '@/core/navigation/routes'
import { SigningChannel } from '@/signatures/remote-signing/status-channel'
import { fromApiAnnotation } from '@/sync/server-annotations/annotation-records'
import { saveSignatureAction } from '@/sync/signatures'
import { Button } from '@/ui/kit/button/button'

/** Stands for the application that asks for a signature from another device. */
export default function SigningHost() {
  const [groupId, setGroupId] = useState<string>()
  const [log, setLog] = useState<readonly string[]>([])
  const [channel] = useState(
    () =>
      new SigningChannel(async (message) => {
        setLog((before) => [...before, message.status])
        if (message.status === 'ready') {
          setTimeout(() => void channel.post(message.groupId, { status: 'ok' }).catch(console.warn))
        } else if (message.status === 'submit') {
          await saveSignatureAction({ title: 'From another device', annotation: fromApiAnnotation(message.annotation) })
        }
      }),
  )
  useEffect(() => () => channel.close(), [channel])
  const address = groupId && signatureRoute.url({}, { groupId })
  return (
    <main className="flex flex-col gap-4 p-8 text-fore-100">
      <h1 className="text-xl font-semibold">Ask another device for a signature</h1>
      <Button plain primary className="w-fit" onClick={async () => setGroupId(await channel.createGroup())}>
        Open a group
      </Button>
      {address && (
        <a href={address} target="_blank" rel="noreferrer" className="underline">
          {address}
        </a>
      )}
      <ol aria-live="polite">
        {log.map((status, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a log only grows
          <li key={index}>{status}</li>
        ))}
      </ol>
    </main>
  )
}
