import type { DesktopShell, EngineClient, PanelSelf } from '@pelmoria/contract'
import { PanelWindow } from '../rail/panel/panel-window'
import { RAIL_TABS } from './rail-tabs'
import { ScreenGuard } from './screen-guard'

type Props = PanelSelf & { client: EngineClient; shell?: DesktopShell }

/** What a panel window shows in place of the application. */
export const PanelPage = (props: Props) => (
  <ScreenGuard>
    <PanelWindow {...props} body={RAIL_TABS.find(({ id }) => id === props.tool)?.panel} />
  </ScreenGuard>
)
