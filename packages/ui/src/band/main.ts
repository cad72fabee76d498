// The band's page: one line and one button. It loads no React, since the first action on the desktop waits for it.
import { BAND_COPY } from '@pelmoria/contract'
import { desktopShell } from '../boot/bridge'
import { followInputRules } from '../kit/input-rules'

followInputRules()
const band = desktopShell()?.band
const line = document.querySelector('p')
const stop = document.querySelector('button')

if (band && line && stop) {
  const show = (app: string | null) => {
    line.textContent = BAND_COPY.acting(app)
  }
  stop.textContent = BAND_COPY.stop
  stop.addEventListener('click', () => band.stop())
  band.onApp(show)
  void band.app().then(show)
}
