import { PANEL_CHANNELS, readPanelRef } from '@pelmoria/contract'
import { fromTopFrameOf, type Ipc, serve } from '../bridge/serve'
import type { AppWindow } from '../platform'
import type { PanelWindows } from './panel-windows'

interface PanelChannels {
  ipc: Ipc
  panels: PanelWindows
  /** Null while there is no main window. */
  win(): AppWindow | null
  /** The main window and the panel windows. */
  windows(): AppWindow[]
}

/**
 * Registers the channels for the rail and the pages of panel windows. Invalid arguments are answered like an untrusted
 * sender.
 */
export const registerPanelIpc = ({ ipc, panels, win, windows }: PanelChannels): void =>
  serve(
    ipc,
    PANEL_CHANNELS,
    { from: panels.windows, refused: () => null },
    {
      open: {
        from: windows,
        run: (sender, tool, sessionKey, title) => {
          const ref = readPanelRef(tool, sessionKey)
          // Only the main window may open panels. One exception: the slide editor opens the audience's view from its
          // own panel.
          return ref && (ref.tool === 'slides' || fromTopFrameOf(sender, win()))
            ? panels.show(ref, title)
            : null
        },
      },
      focus: {
        from: win,
        refused: () => false,
        run: (_, tool, sessionKey) => {
          const ref = readPanelRef(tool, sessionKey)
          return ref !== null && panels.focus(ref)
        },
      },
      pick: {
        from: win,
        refused: () => false,
        run: (_, tool, sessionKey, deck) => {
          const ref = readPanelRef(tool, sessionKey)
          return ref !== null && panels.pick(ref, deck)
        },
      },
      list: { from: windows, refused: () => [], run: panels.list },
      self: ({ window }) => panels.selfOf(window),
      takePick: ({ window }) => {
        const ref = panels.refOf(window)
        return ref && panels.takePick(ref)
      },
      returnToRail: {
        refused: () => false,
        run: async ({ window }) => {
          const ref = panels.refOf(window)
          if (ref) await panels.close(ref)
          return ref !== null
        },
      },
    },
  )
