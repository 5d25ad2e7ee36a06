import { APP_VERSION } from '@/core/diagnostics/app-version'
import { Dialog } from '@/ui/kit/dialog/dialog'

interface Release {
  readonly version: string
  readonly news: readonly string[]
}

/** What people can do since each version, the latest first */
const RELEASES: readonly Release[] = [
  {
    version: APP_VERSION,
    news: [
      'Share documents by mail or link, and see who is there: pointers, presenting and following.',
      'Measure lengths, areas and volumes at the scale of each page.',
      'Merge, split and rework documents in the builder.',
      'Keep markups in a library, and tools in toolbars of your own.',
      'Settings hold in every window and on your next device.',
    ],
  },
]

export const ReleaseNotes = () => (
  <Dialog.Content aria-describedby={undefined} className="w-[520px] p-6">
    <Dialog.Close className="absolute top-3 right-3" />
    <Dialog.Title className="font-semibold text-xl">What's new</Dialog.Title>
    {RELEASES.map(({ version, news }) => (
      <section key={version} className="mt-4">
        <h3 className="font-semibold text-fore-200 text-sm">Version {version}</h3>
        <ul className="mt-2 list-disc space-y-1.5 pl-5 text-sm">
          {news.map((text) => (
            <li key={text}>{text}</li>
          ))}
        </ul>
      </section>
    ))}
  </Dialog.Content>
)
