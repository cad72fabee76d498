/*
 * Shows the picture behind a node with the editing layer for its kind on top. File names come from
 * the graph and its run, usePictures turns them into measured pictures, and the backdrop's size
 * becomes the canvas for the layers. Until a size is known, only a status message appears. Edits
 * leave through onParams as new parameters and come back in `node`.
 */
import './touch-canvas.css'
import { type EngineClient, type FlowNode, finite, type Size, text } from '@pelmoria/contract'
import { CompositeLayers } from './composite-layers'
import { DrawingArea } from './drawing-area'
import { MaskLayer } from './mask-layer'
import { MaskTools } from './mask-tools'
import { backdropFile, type GraphInRun, layerFiles } from './node-files'
import { TextLayer } from './text-layer'
import { TOUCH } from './texts'
import { clearShapes, type Params, paintsShapes, shapesOf } from './touch-edit'
import { useMaskDrawing } from './use-mask-drawing'
import { usePictures } from './use-pictures'

interface Props {
  client: EngineClient
  sessionKey: string
  shown: GraphInRun
  /** The version of the graph's file. */
  version: number
  /** A "composite", "text" or "mask" node. */
  node: FlowNode
  onParams: (params: Params) => void
}

/** Lets the person place layers, texts and masks on the picture. Saves nothing itself. */
export const TouchCanvas = ({ client, sessionKey, shown, version, node, onParams }: Props) => {
  const { kind, params } = node
  const backdropName = backdropFile(shown, node)
  const layers = kind === 'composite' ? layerFiles(shown, node) : []
  // The backdrop may have no file, so undefined is dropped here, before usePictures joins the
  // names into one string.
  const files = [backdropName, ...layers.map(({ file }) => file)].filter((file) => file !== undefined)
  const pictures = usePictures(client, sessionKey, files, version)
  // Gives undefined while there is no file or it is still loading, and null when the picture
  // cannot be shown. The status message below depends on this difference.
  const pictureOf = (file: string | undefined) => (file === undefined ? undefined : pictures.get(file))

  const backdrop = pictureOf(backdropName)
  // The plain size is used only if a composite has no backdrop file. If the file exists but is
  // loading or unreadable, size stays undefined, so the message appears instead of an empty
  // canvas.
  const size: Size | undefined =
    backdrop ?? (kind === 'composite' && backdropName === undefined ? plainSize(params) : undefined)
  // React needs the same hooks in each render, so this runs for other kinds and without a size
  // too. Its `press` reaches the drawing area only when `draws` is true.
  const drawing = useMaskDrawing(size, params, onParams)
  const draws = kind === 'mask' && paintsShapes(params)

  return (
    <section aria-label={TOUCH.title} className="flex flex-col gap-3">
      <h3 className="text-sm/7 font-semibold">{TOUCH.title}</h3>
      {!size && (
        <p role="status" className="text-sm text-muted-foreground">
          {backdrop === null ? TOUCH.cannotRead : backdropName ? TOUCH.loading : TOUCH.runFirst}
        </p>
      )}
      {size && (
        <>
          {draws ? (
            <MaskTools {...drawing.tools} onClear={() => onParams(clearShapes(params))} />
          ) : (
            <p className="text-xs text-muted-foreground">{kind === 'mask' ? TOUCH.notShapes : TOUCH.hint}</p>
          )}
          <DrawingArea size={size} onPress={draws ? drawing.press : undefined}>
            {(grab) => (
              <>
                {backdrop ? (
                  <img src={backdrop.src} alt="" draggable={false} className="size-full" />
                ) : (
                  <div className="size-full" style={{ background: text(params.background) ?? '#ffffff' }} />
                )}
                {kind === 'composite' && (
                  <CompositeLayers
                    canvas={size}
                    params={params}
                    layers={layers.flatMap(({ port, file }) => {
                      // A layer whose picture is still loading or cannot be shown is left out,
                      // while the others stay editable.
                      const picture = pictureOf(file)
                      return picture ? [{ port, picture }] : []
                    })}
                    grab={grab}
                    onParams={onParams}
                  />
                )}
                {kind === 'text' && (
                  <TextLayer canvas={size} params={params} grab={grab} onParams={onParams} />
                )}
                {kind === 'mask' && (
                  <MaskLayer
                    canvas={size}
                    shapes={[...shapesOf(params), ...(drawing.pending ? [drawing.pending] : [])]}
                  />
                )}
              </>
            )}
          </DrawingArea>
        </>
      )}
    </section>
  )
}

/** The canvas size of a composite without a base picture. */
const plainSize = ({ width, height }: Params): Size | undefined => {
  // A missing or zero side gives undefined, so no canvas is shown and PlacedBox never divides by a
  // zero width or height from here.
  const [w, h] = [finite(width), finite(height)]
  return w && h ? { width: w, height: h } : undefined
}
