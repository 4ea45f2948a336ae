/** Sizes a canvas for the screen's pixels and answers its context, which counts in the app's own. */
export function context2d(canvas: HTMLCanvasElement, width: number, height: number, ratio = devicePixelRatio || 1) {
  canvas.width = Math.round(width * ratio)
  canvas.height = Math.round(height * ratio)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This device can not draw')
  context.scale(ratio, ratio)
  return context
}

export function newCanvas(width: number, height: number) {
  const canvas = document.createElement('canvas')
  return { canvas, context: context2d(canvas, width, height, 1) }
}

/** A picture ready to be drawn; rejected when there is none at the address. */
export async function loadPicture(url: string) {
  const picture = new Image()
  picture.crossOrigin = 'anonymous' // else a canvas that holds it can't be exported
  picture.src = url
  await picture.decode()
  return picture
}

export const toBlob = (canvas: HTMLCanvasElement, type: 'image/png' | 'image/jpeg') =>
  new Promise<Blob>((resolve, reject) =>
    canvas.toBlob(blob => (blob ? resolve(blob) : reject(new Error('The drawing could not be saved'))), type, 0.85),
  )

/** The drawing as a picture file; answers its local path. */
export const exportCanvas = async (canvas: HTMLCanvasElement, type: 'image/png' | 'image/jpeg' = 'image/png') =>
  URL.createObjectURL(await toBlob(canvas, type))
