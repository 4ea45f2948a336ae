/*
 * Lets the shop settle withdrawals of commission and take away or give back a member's right to
 * promote. The waiting withdrawals are printed with the number that pay-out and reject take. Both
 * go through decide, which finds the withdrawal and its member by that number and hands them to
 * the function that makes the change. bar and unbar share put and find the member by mobile
 * number.
 */
import { withdrawStatus, withdrawTypes } from '#core/commission'
import { yuanText } from '#core/money'
import { sql } from '../../database'
import { person, userWith } from '../../member/users'
import type { Owner } from '../../owner'
import { refuse } from '../../refusal'
import { payOut, refuseWithdrawal, withdrawals } from '../commission'
import { linkTo } from '../links'
import { bar } from '../promoters'
import type { Words } from '../words'

const waiting = (house: Owner) =>
  withdrawals.ofAll(house, sql`status = ${withdrawStatus.waiting}`).map(([, withdrawal]) => {
    const { no, type, price, bankName, bankAddress, userAccount, userName, qrCodeUrl } = withdrawal
    const where = [withdrawTypes[type].name, bankName, bankAddress, userAccount, userName, linkTo(house, qrCodeUrl)]
    // Prices are kept in hundredths of a yuan, so 1250 is passed on as 12.5. Fields that are empty
    // drop out of the line.
    return [no, yuanText(price / 100), ...where].filter(Boolean).join('  ')
  })

function decide(house: Owner, no: string, how: (member: Owner, id: number) => void) {
  // Letters in the typed number may be small, as they are raised before the search. An unknown
  // number is refused before how is called.
  const [member, { id, price }] =
    withdrawals.ofAll(house, sql`no = ${no.toUpperCase()}`)[0] ?? refuse(`没有提现单 ${no}`)
  how(member, id)
  return `${no} ${yuanText(price / 100)}`
}

function put(house: Owner, mobile: string, isBarred: boolean) {
  const { id } = userWith(house, mobile) ?? refuse(`没有手机号是 ${mobile} 的会员`)
  bar(house, id, isBarred)
  return [`${mobile} ${person(house, id).nickname} ${isBarred ? '不再有' : '又有了'}分销权限`]
}

export default {
  waits: house => ({ '佣金提现，打款后 pay-out <提现单号>，或 reject <提现单号> <原因>': waiting(house) }),
  words: {
    'pay-out': {
      asks: '<提现单号>',
      does: '记下佣金已经打给会员',
      run: (house, no) => [`${decide(house, no, payOut)} 已打款`],
    },
    reject: {
      asks: '<提现单号> <原因>',
      does: '拒绝提现，佣金退回会员，原因会员会看到',
      run: (house, no, reason) => [
        `${decide(house, no, (member, id) => refuseWithdrawal(member, id, reason))} 已退回佣金`,
      ],
    },
    bar: { asks: '<手机号>', does: '停用会员的分销权限', run: (house, mobile) => put(house, mobile, true) },
    unbar: { asks: '<手机号>', does: '恢复会员的分销权限', run: (house, mobile) => put(house, mobile, false) },
  },
} satisfies Words
