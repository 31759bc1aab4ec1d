"""The small model that marks a grid's lines, inside and frame on six strips along an axis."""
import numpy as np
import torch
from torch import nn
from torch.nn import functional

from trainer import HALF, Examples, save_onnx

STRIPS = 6
ROWS = 16
SAMPLES = 768
HEADER = 3 + STRIPS
LINE, INSIDE, FRAME = range(3)


class Step(nn.Module):
    """Looks at samples some way apart; `shared` lets every strip know what the others see there."""

    def __init__(self, width, spacing, shared=False):
        super().__init__()
        self.look = nn.Sequential(nn.Conv1d(width, width, 3, padding=spacing, dilation=spacing, bias=False),
                                  nn.BatchNorm1d(width), nn.ReLU())
        self.others = nn.Conv1d(width, width, 1, bias=False) if shared else None

    def forward(self, x):
        if self.others is not None:
            mean = x.reshape(-1, STRIPS, x.shape[1], x.shape[2]).mean(1, keepdim=True)
            known = mean.expand(-1, STRIPS, -1, -1).reshape(x.shape)
            x = x + self.others(known)
        return x + self.look(x)


class StripNet(nn.Module):
    """The same for every length: how long a strip is depends on the picture."""

    def __init__(self, width=24):
        super().__init__()
        self.first = nn.Sequential(nn.Conv2d(3, 16, (4, 3), stride=(4, 1), padding=(0, 1), bias=False),
                                   nn.BatchNorm2d(16), nn.ReLU())
        self.flat = nn.Sequential(nn.Conv1d(16 * ROWS // 4, width, 3, padding=1, bias=False),
                                  nn.BatchNorm1d(width), nn.ReLU())
        self.far = nn.Sequential(*[
            Step(width, spacing, shared=i % 4 == 3)
            for i, spacing in enumerate((1, 2, 4, 8, 16, 32, 64, 16, 6, 3, 1, 1))
        ])
        self.marks = nn.Conv1d(width, 3, 3, padding=1)
        nn.init.constant_(self.marks.bias, -1)

    def forward(self, rgb):
        x = self.first(rgb - 0.5)
        x = self.flat(x.reshape(x.shape[0], -1, x.shape[3]))
        return self.marks(self.far(x))


def unpack(records):
    head = torch.from_numpy(records[:, :4 * HEADER].copy().view(np.float32)).double()
    strips = torch.from_numpy(records[:, 4 * HEADER:].reshape(-1, STRIPS, 3, ROWS, SAMPLES)).float().div_(255)
    return head[:, 0], head[:, 1], head[:, 2], head[:, 3:], strips


def targets(start, pitch, cells, filled):
    """What each strip should say at each place, and how much that matters."""
    place = torch.arange(SAMPLES, dtype=torch.float64)[None]
    start, pitch, cells = start[:, None], pitch[:, None], cells[:, None]
    end = start + pitch * cells
    line = torch.minimum(((place - start) / pitch).round().clamp(min=0), cells)
    peak = lambda distance: torch.exp(-0.5 * (distance / 0.6) ** 2)
    marks = torch.stack([peak(place - start - line * pitch), ((place >= start) & (place <= end)).double(),
                         torch.maximum(peak(place - start), peak(place - end))], 1)
    # A strip half in the grid could say either; one that runs beside it says nothing of the grid.
    runs_through = (filled > 0.55).double()[:, :, None, None]
    matters = ((filled > 0.7) | (filled < 0.15)).double()[:, :, None, None]
    return (marks[:, None] * runs_through).float(), matters.float()


class Strips:
    file = 'lines_tiny6.onnx'
    exporter = 'strips'
    judged = 400
    pictures = False
    batch = 4
    net = StripNet

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=4000, fresh=0.3)

    def loss(self, net, examples, random):
        start, pitch, cells, filled, strips = unpack(np.stack(examples.draw(random, self.batch)))
        if random.random() < 0.5:
            strips = strips.flip(4)
            start = SAMPLES - start - pitch * cells
        if random.random() < 0.5:
            strips, filled = strips.flip(1, 3), filled.flip(1)
        wanted, matters = targets(start, pitch, cells, filled)
        # The engine meets strips of any length.
        length = int(random.integers(SAMPLES // 3, SAMPLES * 2 // 3))
        first = int(random.integers(0, SAMPLES - length + 1))
        part = slice(first, first + length)
        with torch.autocast('cpu', dtype=torch.bfloat16, enabled=HALF):
            marks = net(strips[..., part].reshape(-1, 3, ROWS, length)).float()
        marks = marks.reshape(-1, STRIPS, 3, length)
        each = functional.binary_cross_entropy_with_logits(marks, wanted[..., part], reduction='none') * matters
        # A frame is two samples among hundreds.
        return each[:, :, LINE].mean() + 0.5 * each[:, :, INSIDE].mean() + 4 * each[:, :, FRAME].mean()

    def figures(self, net, records):
        lines = found = between = false = frames = exact = 0
        for record in records:
            start, pitch, cells, filled, strips = unpack(record[None])
            marks = torch.sigmoid(net(strips[0])).reshape(STRIPS, 3, SAMPLES)
            weights = marks[:, INSIDE].mean(1)
            marks = (marks * (weights / weights.max())[:, None, None]).sum(0)
            wanted = targets(start, pitch, cells, torch.ones_like(filled))[0][0, 0]
            is_line, is_between = wanted[LINE] > 0.7, wanted[LINE] < 0.05
            # The engine counts a line from this much on.
            lines, found = lines + is_line.sum().item(), found + (is_line & (marks[LINE] >= 0.5)).sum().item()
            between, false = between + is_between.sum().item(), false + (is_between & (marks[LINE] >= 0.5)).sum().item()
            for half, end in ((slice(0, SAMPLES // 2), start), (slice(SAMPLES // 2, SAMPLES), start + pitch * cells)):
                if half.start <= end.item() < half.stop:
                    frames += 1
                    exact += abs(marks[FRAME, half].argmax().item() + half.start - end.item()) < pitch.item() / 2
        return {'grid lines marked': round(100 * found / lines, 2), 'marks beside them': round(100 * false / between, 3),
                'frames found': round(100 * exact / frames, 2)}

    def save(self, net, path):
        save_onnx(net, torch.zeros(STRIPS, 3, ROWS, SAMPLES), path, input_names=['rgb'], output_names=['logits'],
                  dynamic_axes={'rgb': {3: 'samples'}, 'logits': {2: 'samples'}})
