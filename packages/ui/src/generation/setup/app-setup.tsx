// The setup parts of the image and video apps, for their cards on the apps screen.
import type { EngineClient } from '@pelmoria/contract'
import { appShown, useApps } from '../../apps'
import { APPS_UI } from '../../apps/texts'
import { ImageKeysSection } from './image-keys-section'
import { ImageLimitsSection } from './image-limits-section'
import { LocalWorkerSection } from './local-worker-section'
import { VideoToolsSection } from './video-tools-section'

/**
 * Both apps need just the client, because each section reads its own data through it.
 */
type Props = { client: EngineClient }

export const ImageSetup = ({ client }: Props) => (
  <div className="flex flex-col gap-6">
    <ImageKeysSection client={client} />
    <ImageLimitsSection client={client} />
    <LocalWorkerSection client={client} />
  </div>
)

/**
 * The key section also holds the video keys, so it appears here only when the image app is not
 * shown. Otherwise a text stands in its place and the keys are not listed twice. `useApps` runs on
 * each render, whichever branch is taken.
 */
export const VideoSetup = ({ client }: Props) => (
  <div className="flex flex-col gap-6">
    {appShown(useApps(client), 'image') ? (
      <p className="text-sm text-muted-foreground">{APPS_UI.sharedKeys}</p>
    ) : (
      <ImageKeysSection client={client} />
    )}
    <VideoToolsSection client={client} />
  </div>
)
