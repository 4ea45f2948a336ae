/*
 * The same blue checklist twice, as SVG and as 144-pixel PNG.
 */
import { blue, tile } from '../shapes.mjs'

export default {
  'static/tallo/feature-todo.svg': tile('list-checks', blue),
  'static/imgs/todo-icon.png': tile('list-checks', blue),
}
