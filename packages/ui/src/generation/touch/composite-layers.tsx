/*
 * Draws the layers of a composite over its base and puts a box on each for moving and resizing.
 * Each layer's place is worked out once from the parameters and used for both the image and its
 * box, so the two can't drift apart. Drags come back as new parameters through `onParams`; nothing
 * is stored here.
 */
import { type LayerPort, placeLayer, type Size } from '@pelmoria/contract'
import type { Grab } from './drawing-area'
import { PlacedBox } from './placed-box'
import { TOUCH } from './texts'
import { layerPlace, type Params, setLayer } from './touch-edit'
import type { Picture } from './use-pictures'

interface Props {
  /**
   * Its pixels are the unit of the drawing and of each `box`, whereas `at` and `size` are
   * fractions of it. A box at x 100, 200 wide, on a canvas of 800 has its centre at 0.25 and a
   * size of 0.25.
   */
  canvas: Size
  params: Params
  /** The layers whose pictures have loaded, from the bottom up. */
  layers: readonly { port: LayerPort; picture: Picture }[]
  grab: Grab
  onParams: (params: Params) => void
}

export const CompositeLayers = ({ canvas, params, layers, grab, onParams }: Props) => {
  const placed = layers.map(({ port, picture }) => {
    const place = layerPlace(params, port)
    // A layer without an opacity is fully opaque; `??` keeps a chosen 0, which `||` would turn
    // into 1.
    return { port, picture, opacity: place.opacity ?? 1, box: placeLayer(canvas, picture, place) }
  })
  return (
    <>
      <svg viewBox={`0 0 ${canvas.width} ${canvas.height}`} aria-hidden="true" className="absolute inset-0">
        {placed.map(({ port, picture, opacity, box }) => (
          <image key={port} href={picture.src} {...box} opacity={opacity} preserveAspectRatio="none" />
        ))}
      </svg>
      {placed.map(({ port, box }) => (
        <PlacedBox
          key={port}
          names={{ move: TOUCH.layer(port), resize: TOUCH.resize(port) }}
          box={box}
          canvas={canvas}
          at={[(box.x + box.width / 2) / canvas.width, (box.y + box.height / 2) / canvas.height]}
          size={box.width / canvas.width}
          grab={grab}
          onMove={(x, y) => onParams(setLayer(params, port, { x, y }))}
          onResize={(scale) => onParams(setLayer(params, port, { scale }))}
        />
      ))}
    </>
  )
}
