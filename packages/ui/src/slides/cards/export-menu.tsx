import type { SlideFormat } from '@pelmoria/contract'
import { Button, Menu, MenuItem, tooltip, usePopup } from '../../kit'
import { SLIDES_COPY as COPY } from '../tab/texts'

const EXPORTS: readonly { format: SlideFormat; label: string; hint: (title: string) => string }[] = [
  { format: 'pdf', label: COPY.exportPdf, hint: (title) => COPY.exportHint(title, COPY.exportPdf) },
  { format: 'pptx', label: COPY.exportPptx, hint: COPY.exportPptxHint },
  { format: 'pptx-image', label: COPY.exportPptxImage, hint: COPY.exportPptxImageHint },
  { format: 'html', label: COPY.exportHtml, hint: COPY.exportHtmlHint },
]

type Props = { title: string; onExport: (format: SlideFormat) => void }

/** Set `takeFocus` if the rows replace a row that had the focus. */
export const ExportRows = ({ title, takeFocus, onExport }: Props & { takeFocus?: boolean }) =>
  EXPORTS.map(({ format, label, hint }, index) => (
    <MenuItem
      key={format}
      {...tooltip(hint(title))}
      autoFocus={takeFocus && index === 0}
      onClick={() => onExport(format)}
    >
      {label}
    </MenuItem>
  ))

export const ExportMenu = ({ disabled, ...rows }: Props & { disabled: boolean }) => {
  const popup = usePopup('menu')
  return (
    <>
      <Button {...popup.button} variant="ghost" size="sm" disabled={disabled}>
        {COPY.exportAs}
      </Button>
      <Menu popup={popup} label={COPY.exportAs}>
        <ExportRows {...rows} />
      </Menu>
    </>
  )
}
