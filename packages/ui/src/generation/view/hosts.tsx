// The image and video tabs in the rail and in panel windows.
import type { PanelBodyProps, TabBodyProps } from '../../rail'
import { ImageTab } from './image-tab'
import type { App } from './shown-work'

/**
 * Fixing the app first gives each tab its own component. Renders nothing until the chat has a
 * session key.
 */
const inRail =
  (app: App) =>
  ({ client, shell, chat, actions }: TabBodyProps) =>
    chat.state.key !== null && (
      <ImageTab client={client} shell={shell} sessionKey={chat.state.key} app={app} actions={actions} />
    )

const inPanel =
  (app: App) =>
  ({ client, shell, sessionKey }: PanelBodyProps) => (
    <ImageTab client={client} shell={shell} sessionKey={sessionKey} app={app} />
  )

/**
 * These calls run once, at module level: a component made anew during a render would remount the
 * tab and lose its state.
 */
export const ImageInRail = inRail('image')
export const VideoInRail = inRail('video')
export const ImageInPanel = inPanel('image')
export const VideoInPanel = inPanel('video')
