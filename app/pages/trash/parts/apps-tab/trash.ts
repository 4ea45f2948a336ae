import type { AppTile } from '@/marlo/config/app-tile'

export default { name: '回收站', icon: 'trash-filled', route: '/pages/trash/trash', group: '工具' } satisfies AppTile
