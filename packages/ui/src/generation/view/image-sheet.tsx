/*
 * Shows ImageTab in a full-window dialog in results mode, where the make view leaves out the
 * diagram and the node inspector. The client and session key pass straight through, and one
 * onClose serves both the dialog and the header button.
 */
import type { EngineClient } from '@pelmoria/contract'
import { Dialog, IconButton, XIcon } from '../../kit'
import { IMG, VID } from '../texts'
import { ImageTab } from './image-tab'
import type { App } from './shown-work'

type Props = { client: EngineClient; sessionKey: string; app?: App; onClose: () => void }

/** The results of a conversation's graphs over the whole window. */
export const ImageSheet = ({ app = 'image', onClose, ...conversation }: Props) => {
  const { tab, closePanel } = app === 'video' ? VID : IMG
  return (
    <Dialog label={tab} onClose={onClose} className="dialog-full">
      <ImageTab
        {...conversation}
        app={app}
        mode="results"
        actions={
          <IconButton label={closePanel} onClick={onClose}>
            <XIcon size={16} />
          </IconButton>
        }
      />
    </Dialog>
  )
}
