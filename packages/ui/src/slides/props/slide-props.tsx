import type { DesignAsset, SelectionItem } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useState } from 'react'
import { ChevronRightIcon, classes, IconButton, Segments } from '../../kit'
import type { ThemeVars } from '../source'
import { Note } from './controls'
import type { SelectionChange } from './edit-builders'
import { type AlignTo, LayoutProps } from './layout-props'
import { PictureProps } from './picture-props'
import { TextProps } from './text-props'
import { PROPS_COPY } from './texts'

type Tab = keyof typeof PROPS_COPY.tabs
const TABS = Object.entries(PROPS_COPY.tabs) as [Tab, string][]

interface Props {
  items: readonly SelectionItem[]
  /** Differs for each selection. */
  selectionId: string | undefined
  editing: boolean
  vars: ThemeVars
  slide: { w: number; h: number }
  /** A write is on its way, or the items were measured on an older version of the slide. */
  busy: boolean
  /** The panel lies under the stage, at the stage's full width. */
  below?: boolean
  /** Must come from the same render as `items`, so that even a late change applies to these elements. */
  onChange(change: SelectionChange): void
  onAssets(): Promise<DesignAsset[]>
  /** Resolves to the picture's `src`, or to null after the host has shown why it failed. */
  onUpload(file: File): Promise<string | null>
  onFold(): void
}

/** Changes the text style, the layout or the picture of the selected elements. */
export const SlideProps = ({
  items,
  selectionId,
  editing,
  vars,
  slide,
  busy,
  below,
  onChange,
  onAssets,
  onUpload,
  onFold,
}: Props) => {
  const [tab, setTab] = useState<Tab>('text')
  const [alignTo, setAlignTo] = useState<AlignTo>('slide')
  const [pictures, setPictures] = useState<DesignAsset[]>()
  const [uploading, setUploading] = useState(false)
  const picture = items.length === 1 && items[0]?.img ? items[0] : undefined

  const setPicture = (src: string) => onChange((items) => items.map(({ at }) => ({ at, edit: { src } })))
  const loadPictures = () => onAssets().then(setPictures, () => setPictures([]))

  const needsPictures = tab === 'image' && picture !== undefined && !pictures
  const loadFirst = useEffectEvent(loadPictures)
  useEffect(() => {
    if (needsPictures) loadFirst()
  }, [needsPictures])

  const upload = async (file: File | undefined) => {
    if (!file || uploading) return
    setUploading(true)
    const src = await onUpload(file).finally(() => setUploading(false))
    if (src === null) return
    setPicture(src)
    loadPictures()
  }

  const tabs = <Segments label={PROPS_COPY.kinds} options={TABS} chosen={tab} onChoose={setTab} />
  return (
    <aside
      aria-label={PROPS_COPY.title}
      className={classes(
        'flex min-h-0 flex-col bg-background',
        below ? 'border-t' : 'w-62 shrink-0 border-l',
      )}
    >
      <header className="flex h-10 shrink-0 items-center gap-2 pr-1.5 pl-3">
        <h3 className="text-sm font-semibold">{PROPS_COPY.title}</h3>
        {below && items.length > 0 && tabs}
        {items.length > 1 && <Note>{PROPS_COPY.many(items.length)}</Note>}
        <IconButton size="sm" label={PROPS_COPY.fold} onClick={onFold} className="ml-auto">
          <ChevronRightIcon size={16} className={classes(below && 'rotate-90')} />
        </IconButton>
      </header>
      <div className="grid min-h-0 flex-1 grid-cols-[repeat(auto-fit,minmax(200px,1fr))] content-start gap-x-4 gap-y-3 overflow-y-auto px-3 pt-0.5 pb-3">
        {items.length === 0 ? (
          <Note>{editing ? PROPS_COPY.empty : PROPS_COPY.notEditing}</Note>
        ) : (
          <>
            {!below && <div className="[&_button]:flex-1">{tabs}</div>}
            {tab === 'text' && <TextProps key={selectionId} {...{ items, vars, busy, onChange }} />}
            {tab === 'layout' && (
              <LayoutProps
                key={selectionId}
                {...{ items, slide, busy, alignTo, onChange }}
                onAlignTo={setAlignTo}
              />
            )}
            {tab === 'image' && !picture && <Note>{PROPS_COPY.onePicture}</Note>}
            {tab === 'image' && picture && (
              <PictureProps
                pictures={pictures}
                uploading={uploading}
                busy={busy}
                onFile={upload}
                onPick={setPicture}
              />
            )}
          </>
        )}
      </div>
    </aside>
  )
}
