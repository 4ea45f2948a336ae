/*
 * Gives an exam one spreadsheet row; only the status examStatus.done reads 已完成, and any other one
 * reads 未开始.
 */
import { type Exam, examStatus, examTypeName } from '../exam'
import type { Exported } from '../export'

export default {
  row: exam => ({
    标题: exam.title,
    课程: exam.courseName,
    类型: examTypeName(exam.examType),
    日期: exam.examDate,
    时间: exam.examTime,
    地点: exam.location,
    座位号: exam.seatNumber,
    状态: exam.status === examStatus.done ? '已完成' : '未开始',
    得分: exam.score,
    总分: exam.totalScore,
    备注: exam.notes,
  }),
} satisfies Exported<Exam>
