/** '餐饮 2500 #EF4444, 交通 800': named amounts, with colours or without. */
export const itemsOf = (list: string) => ({
  items: list.split(', ').map(item => {
    const [label = '', value = '', color = ''] = item.split(' ')
    return { label, value: Number(value), color }
  }),
})
