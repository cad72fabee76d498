// The image and video tabs in the rail and in panel windows.
import type { PanelBodyProps, TabBodyProps } from '../../rail'
import { ImageTab } from './image-tab'
import type { App } from './shown-work'

const inRail =
  (app: App) =>
  ({ client, chat, actions }: TabBodyProps) =>
    chat.state.key !== null && (
      <ImageTab client={client} sessionKey={chat.state.key} app={app} actions={actions} />
    )

const inPanel =
  (app: App) =>
  ({ client, sessionKey }: PanelBodyProps) => <ImageTab client={client} sessionKey={sessionKey} app={app} />

export const ImageInRail = inRail('image')
export const VideoInRail = inRail('video')
export const ImageInPanel = inPanel('image')
export const VideoInPanel = inPanel('video')
