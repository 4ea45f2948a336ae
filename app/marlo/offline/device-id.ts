// Which device and which window this is: the server tells by it who wrote what.
import { newId } from '@/marlo/helper/ids'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

/** Made once: the server knows by it which writes are this device's own. */
export function getDeviceId(): string {
  const known = getStorageSync('tallora_device_id')
  if (typeof known === 'string' && known) return known
  const id = newId('device_')
  setStorageSync('tallora_device_id', id)
  return id
}

/** The app as it runs here, until it is closed: the server tells it what others have written, not what it wrote itself. */
export const windowId = newId('window_')
