import { useCascaderAreaData } from '@vant/area-data'
import { routes } from '../routes'

type Option = ReturnType<typeof useCascaderAreaData>[number]
interface Area {
  id: number
  name: string
  children?: Area[]
}
/**
 * Spreading undefined adds nothing, so an area without children gets no children key.
 */
const areaOf = ({ value, text, children }: Option): Area => ({
  id: Number(value),
  name: text,
  ...(children && { children: children.map(areaOf) }),
})
const areas = useCascaderAreaData().map(areaOf)

export default routes('/system/area', { 'GET /tree': { open: true, reads: [], run: () => areas } })
