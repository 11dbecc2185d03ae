"""Works an instruction into the requirements for an interface."""

from .answers import read_object, within
from .gateway import Model
from .messages import JobError
from .stacks import prompt

ATTEMPTS = 2


def revise_prompt(request, host):
    model = Model(request["model"], host)
    question = f"# Requirements\n{request['prompt'].strip() or '(none yet)'}\n\n# Instruction\n{request['instruction']}"
    for _ in range(ATTEMPTS):
        proposal = read_object(model.ask(prompt("proposal"), question))
        if proposal and str(proposal.get("proposedPrompt") or "").strip():
            host.send("proposal", proposal=fitted(proposal))
            return
    raise JobError("The model made no proposal", reason="empty engine output")


def fitted(proposal):
    """Within the sizes that the host accepts."""

    def points(name):
        listed = proposal.get(name)
        return [within(point, 1_000) for point in listed if point][:12] if isinstance(listed, list) else []

    return {
        "summary": within(proposal.get("summary") or "", 2_000),
        "proposedPrompt": within(proposal["proposedPrompt"], 16_000),
        "preserved": points("preserved"),
        "conflicts": points("conflicts"),
    }
