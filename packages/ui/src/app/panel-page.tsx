import type { DesktopShell, EngineClient, PanelSelf } from '@pelmoria/contract'
import { lazyComponent } from '../kit'
import { PanelWindow } from '../rail/panel/panel-window'
import { RAIL_TABS } from './rail-tabs'
import { ScreenGuard } from './screen-guard'

type Props = PanelSelf & { client: EngineClient; shell?: DesktopShell }

const SlideAudience = lazyComponent(
  async () => (await import('../slides/present/slide-audience')).SlideAudience,
)

/** What a panel window shows in place of the application. */
export const PanelPage = (props: Props) => (
  <ScreenGuard>
    {props.tool === 'slides' ? (
      <SlideAudience {...props} deck={props.title} />
    ) : (
      <PanelWindow {...props} body={RAIL_TABS.find(({ id }) => id === props.tool)?.panel} />
    )}
  </ScreenGuard>
)
