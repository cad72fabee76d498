// The parts of the browser tab that show windows of other applications.
import { Button, IconButton, MonitorIcon } from '../../kit'
import { StripTab } from '../tab-strip'
import { BROWSER_COPY } from '../texts'
import { AppPane } from './app-pane'
import { AppWindowPicker } from './app-window-picker'
import { APP_COPY } from './texts'
import type { AppTabs } from './use-app-tabs'
import { fullName, shortName } from './window-names'

type Props = { apps: AppTabs }

export const AppStripTabs = ({ apps }: Props) => (
  <>
    {apps.tabs.map((tab) => (
      <StripTab
        key={tab.window.id}
        icon={MonitorIcon}
        name={shortName(tab.window)}
        hint={fullName(tab.window)}
        selected={tab === apps.frontTab}
        onSelect={() => apps.select(tab)}
        onClose={() => apps.close(tab)}
      />
    ))}
    {apps.pickerOpen && <StripTab icon={MonitorIcon} name={APP_COPY.open} selected />}
  </>
)

export const AppStripButton = ({ apps }: Props) => (
  <IconButton label={BROWSER_COPY.openApp} aria-pressed={apps.pickerOpen} onClick={apps.togglePicker}>
    <MonitorIcon size={16} />
  </IconButton>
)

export const OpenAppButton = ({ apps }: Props) => (
  <Button onClick={apps.togglePicker} className="mt-2">
    <MonitorIcon size={16} />
    {BROWSER_COPY.openApp}
  </Button>
)

/** The view that is shown instead of the browser: an application's window, or the list to choose one from. */
export const AppView = ({ apps, sessionKey }: Props & { sessionKey: string }) => {
  const { mirror, frontTab: tab } = apps
  return tab ? (
    <AppPane key={tab.window.id} mirror={mirror} tab={tab} sessionKey={sessionKey} />
  ) : (
    <AppWindowPicker
      mirror={mirror}
      refused={apps.refused}
      onRecheck={apps.forgetRefusal}
      onChoose={apps.open}
    />
  )
}
