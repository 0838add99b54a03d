// How far the orchestrator may go by itself. One of the two stands in the system text of every run.

export const CONFIRMATION_MODE_INSTRUCTIONS = `## 工具与环节确认模式

- 每次委派的产出通过校验后，系统会暂停并等待用户确认；用户确认之前，不得委派下一步。
- 收到“用户要求修改”的反馈时，按「修改路由」交回负责的子 Agent，由它改好再提交。
- \`visual-spec.json\` 只能通过 \`patch_visual_spec\` 修改。
- 用户在环节编辑器中手动修改后，系统会再次显示确认卡片。环节确认在同一次流式回复中完成，不是新的一轮对话。`;

export const AUTO_APPROVE_MODE_INSTRUCTIONS = `## 自动批准模式

- 系统会自动批准工具调用、环节产出和挂起确认，无需等待用户。
- 不得调用 \`confirm_creative_choices\` 等待用户选择；创意选择一律采用当前推荐项。
- 收到自动继续的消息后，更新画布并结束策划阶段。`;
