import { type DesktopShell, fields, PANEL_TITLE_MAX, type PanelSelf, readPanelRef } from '@pelmoria/contract'

/** Which panel this window is. Null for the main window, and when the call fails. */
export const panelSelf = async (shell: DesktopShell | undefined): Promise<PanelSelf | null> => {
  try {
    const { tool, sessionKey, title } = fields(await shell?.panels.self())
    const ref = readPanelRef(tool, sessionKey)
    return ref && { ...ref, title: typeof title === 'string' ? title.slice(0, PANEL_TITLE_MAX) : '' }
  } catch {
    return null
  }
}
