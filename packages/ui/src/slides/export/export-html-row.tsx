import { MenuItem } from '../../kit'
import { WEB_EXPORT_COPY as COPY } from './texts'

/** A phone app that wraps the page sets this flag. A page cannot save files there. */
const inNativeApp = (): boolean => Reflect.get(globalThis, 'pelmoriaNative') === true

export const ExportHtmlRow = ({ busy, onPick }: { busy: boolean; onPick: () => void }) => (
  <MenuItem
    note={inNativeApp() ? COPY.inApp : COPY.htmlHint}
    disabled={busy || inNativeApp()}
    onClick={() => onPick()}
  >
    {COPY.html}
  </MenuItem>
)
