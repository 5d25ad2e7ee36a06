/*
 * Lays out the logo variants and platform icons in labelled rows. Two of the rows are built from
 * the entries of imported icon maps, so an icon added to such a map appears here without a change.
 * The theme mode from the section props is needed for one icon alone, which takes it as a boolean.
 */
import type { ComponentType, SVGProps } from 'react'
import { Logo, LogoCanvas, LogoWatermark } from '@/ui/icons/logo'
import { OneDriveIcon } from '@/ui/icons/one-drive-icon'
import { PLATFORM_ICON_BY_PLATFORM, PlatformIconSet } from '@/ui/icons/platform-icons'
import { PlatformIconBadge } from '@/ui/kit/app-buttons'
import { Named, Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'marketplace-icons',
  title: 'Marketplace icons',
  words: 'Logo LogoWatermark LogoCanvas OneDriveIcon PlatformIconSet PlatformIconBadge brand platform',
}

/** Two tiles, the second partly below the first */
const Pair = ({
  of: Icon,
  size = 80,
}: {
  readonly of: ComponentType<SVGProps<SVGSVGElement>>
  /**
   * The overlap grows with the size: the second tile is pulled left by a fifth of it. At 80 that
   * is 16 pixels, so the pair is 80 + 80 - 16 = 144 wide; at 56 it is 11.2. The first tile carries
   * z-1 because later siblings otherwise paint over earlier ones.
   */
  readonly size?: number
}) => (
  <span className="flex">
    <PlatformIconBadge component={Icon} size={size} className="z-1 shadow-md" />
    <PlatformIconBadge component={Logo} size={size} className="shadow-md" style={{ marginLeft: -size / 5 }} />
  </span>
)

/**
 * The dark and light logos stand on fixed white and ink backgrounds instead of the theme's, so
 * each variant can be judged against the same ground in both modes.
 */
export default function MarketplaceIcons({ id, mode }: SectionProps) {
  const isDarkMode = mode === 'dark'
  return (
    <Section title="Marketplace icons" id={id}>
      <Row label="Logo">
        <Named name="auto">
          <Logo auto width={32} />
        </Named>
        <Named name="color">
          <Logo color="var(--fore-200, gray)" width={32} />
        </Named>
        <span className="flex items-center gap-4 rounded-md bg-white p-2">
          <Logo width={32} />
        </span>
        <span className="flex items-center gap-4 rounded-md bg-ink-500 p-2">
          <Logo dark width={32} />
          <Logo light width={32} />
        </span>
      </Row>
      <Row label="LogoWatermark">
        <LogoWatermark width={240} />
      </Row>
      <Row label="LogoCanvas">
        <LogoCanvas width={32} />
      </Row>
      <Row label="OneDriveIcon">
        {['default', 'active', 'inactive'].map((status) => (
          <Named key={status} name={status}>
            <OneDriveIcon width={28} status={status} isDarkMode={isDarkMode} />
          </Named>
        ))}
      </Row>
      <Row label="Platforms">
        {Object.entries(PlatformIconSet).map(([name, Icon]) => (
          <Named key={name} name={name}>
            <Icon width={24} />
          </Named>
        ))}
      </Row>
      <Row label="PlatformIconBadge">
        {Object.entries(PLATFORM_ICON_BY_PLATFORM).map(([name, Icon]) => (
          <PlatformIconBadge key={name} component={Icon} size={36} />
        ))}
      </Row>
      <Row label="What works together with us">
        <Pair of={PlatformIconSet.Google} size={56} />
        <Pair of={PlatformIconSet.Apple} />
      </Row>
    </Section>
  )
}
