import { EllipsisIcon, IconButton, Menu, usePopup } from '../../kit'
import { OffRow } from '../device/off-row'
import { MOUSE_COPY, TOUCH_COPY } from '../device/texts'
import { ExportHtmlRow } from '../export'
import { VIEWER_COPY as COPY } from './texts'

const PANEL_FEATURES = [TOUCH_COPY.props, TOUCH_COPY.drag, TOUCH_COPY.pictures]

type Props = {
  canEdit: boolean
  /** Why there is no properties panel: the screen is not fit for it, or the PC's application is too old. */
  noPanel: 'screen' | 'older' | undefined
  exporting: boolean
  onExport: () => void
}

/** The export, and a list of features that are not available here. */
export const ViewerMenu = ({ canEdit, noPanel, exporting, onExport }: Props) => {
  const popup = usePopup('menu')
  const panelHint = noPanel === 'older' ? MOUSE_COPY.propsUpdate : TOUCH_COPY.pcOnly
  return (
    <>
      <IconButton {...popup.button} size="sm" label={COPY.menu}>
        <EllipsisIcon size={16} />
      </IconButton>
      <Menu popup={popup} label={COPY.menu}>
        {canEdit &&
          noPanel &&
          PANEL_FEATURES.map((label) => <OffRow key={label} label={label} hint={panelHint} />)}
        {!canEdit && <OffRow label={COPY.edit} hint={TOUCH_COPY.editUpdate} />}
        <ExportHtmlRow busy={exporting} onPick={onExport} />
        <OffRow label={COPY.exportAs} hint={COPY.exportPc} />
      </Menu>
    </>
  )
}
