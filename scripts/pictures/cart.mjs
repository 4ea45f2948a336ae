/*
 * A blue cart on the empty-list card, 600 by 450 pixels.
 */
import { blue, scene } from '../shapes.mjs'

export default {
  'static/cart-empty.png': scene('shopping-cart', blue),
}
