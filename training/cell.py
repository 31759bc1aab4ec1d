"""The models that read the bead code in a picture of a cell or of a legend's block."""
import math

import numpy as np
import torch
from torch import nn
from torch.nn import functional

from trainer import HALF, Examples, save_onnx

SIDE = 32
LABEL = 8
CODE, EMPTY, DIGIT, OFF_LATTICE, LETTER, INKLESS = range(6)
LETTERS, TENS, UNITS, LENGTHS, BLANKS = 16, 10, 10, 2, 2


def layer(before, after, stride=1):
    return [nn.Conv2d(before, after, 3, stride, 1, bias=False), nn.BatchNorm2d(after), nn.ReLU(inplace=True)]


class Refine(nn.Module):
    """Adds to what it gets; a new one adds nothing, so that a trained network can grow."""

    def __init__(self, width):
        super().__init__()
        self.layers = nn.Sequential(*layer(width, width), nn.Conv2d(width, width, 3, 1, 1, bias=False), nn.BatchNorm2d(width))
        nn.init.zeros_(self.layers[-1].weight)

    def forward(self, x):
        return torch.relu(x + self.layers(x))


class CellNet(nn.Module):
    """For cells of 32 pixels a side, or of 64: those are halved while they are first looked at."""

    def __init__(self, side=SIDE, widths=(32, 64, 128), summary=256, closer=False):
        super().__init__()
        fine, middle, coarse = widths
        first = layer(3, fine)
        if side == 2 * SIDE:
            first[0] = nn.Conv2d(3, fine, 6, 2, 2, bias=False)
        self.f = nn.Sequential(*first, *layer(fine, middle, 2), *layer(middle, middle),
                               *layer(middle, coarse, 2), *layer(coarse, coarse))
        self.refine = Refine(coarse)
        # Small print is blurred strokes: they are looked at for longer while they still have their places.
        self.closer = Refine(middle) if closer else nn.Identity()
        self.h = nn.Sequential(nn.Flatten(), nn.Dropout(0.1), nn.Linear(coarse * 16, summary), nn.ReLU(inplace=True))
        self.o = nn.Linear(summary, LETTERS + TENS + UNITS + LENGTHS + BLANKS)

    def look(self, img):
        strokes = self.closer(self.f[:9](img))
        return self.h(functional.max_pool2d(self.refine(self.f[9:](strokes)), 2))

    def forward(self, img):
        letter, tens, units, length, blank = self.o(self.look(img)).split([LETTERS, TENS, UNITS, LENGTHS, BLANKS], 1)
        # A number is as likely as its tens and its units are.
        number = (tens.unsqueeze(2) + units.unsqueeze(1)).flatten(1)
        return letter, number, length, blank


def unpack(records):
    side = math.isqrt((records.shape[1] - LABEL) // 3)
    cells = torch.from_numpy(records[:, LABEL:].reshape(-1, side, side, 3)).permute(0, 3, 1, 2).float().div_(255)
    return cells, torch.from_numpy(records[:, :5].astype(np.int64)).unbind(1)


def stretched(cells, random, share):
    """Narrower, wider, slanted and moved prints are as good as more fonts."""
    count = len(cells)
    some = torch.from_numpy((random.random(count) < share).astype(np.float32))
    between = lambda low, high: torch.from_numpy(random.uniform(low, high, count).astype(np.float32))
    across, down = between(0.74, 1.06), between(0.8, 1.08)
    room = lambda scale: (1 - scale).clamp(min=0) * 0.8 + 0.05
    place = torch.zeros(count, 2, 3)
    place[:, 0, 0] = 1 + some * (1 / across - 1)
    place[:, 1, 1] = 1 + some * (1 / down - 1)
    place[:, 0, 1] = some * between(-0.14, 0.14)
    place[:, 0, 2] = some * between(-1, 1) * room(across) / across
    place[:, 1, 2] = some * between(-1, 1) * room(down) / down
    grid = functional.affine_grid(place, cells.shape, align_corners=False)
    return functional.grid_sample(cells, grid, padding_mode='border', align_corners=False)


class Cell:
    """Reads the cells of a chart as they are cut out of its picture."""
    file = 'cellcnn_v32smf_full.onnx'
    exporter = 'cells'
    judged = 9000
    side = SIDE
    coloured = True
    pictures = True
    batch = 64

    def net(self):
        return CellNet(self.side)

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=60000 * SIDE // self.side, fresh=15)

    def loss(self, net, examples, random):
        cells, (kind, letter, number, two_digits, clear) = unpack(np.stack(examples.draw(random, self.batch)))
        if self.coloured and random.random() < 0.08:
            cells = 1 - cells
        if self.coloured and random.random() < 0.3:
            cells = cells[:, torch.from_numpy(random.permutation(3))]
        cells = stretched(cells, random, 0.4).contiguous(memory_format=torch.channels_last)
        with torch.autocast('cpu', dtype=torch.bfloat16, enabled=HALF):
            letters, numbers, lengths, blanks = [scores.float() for scores in net(cells)]

        code, digit, single = kind == CODE, kind == DIGIT, kind == LETTER
        vague, inkless = kind == OFF_LATTICE, kind == INKLESS
        blank = (kind == EMPTY) | inkless
        weight = ((clear / 100 - 0.5) / 0.5).clamp(0.2, 1)
        entropy = lambda scores, target: functional.cross_entropy(scores, target, reduction='none')
        # What shows no letter (number) is to be answered with all of them alike.
        unsure = lambda scores: -functional.log_softmax(scores, 1).mean(1)
        loss = (
            (code * weight + inkless) * (entropy(letters, letter) + entropy(numbers, number))
            + 0.7 * digit * entropy(numbers, number) + 0.7 * single * entropy(letters, letter)
            + 0.15 * (digit | vague) * unsure(letters) + 0.15 * (single | vague) * unsure(numbers)
            # A bead taken for empty is lost, an empty cell taken for a bead is seen.
            + (code * 1.5 + blank * 0.6) * entropy(blanks, blank.long())
        )
        length = code * functional.cross_entropy(lengths, two_digits, reduction='none', label_smoothing=0.1)
        return loss.mean() + 0.3 * length.mean()

    def figures(self, net, records):
        """Shares in percent, of codes that a person can read and of cells without one."""
        cells, (kind, letter, number, _, clear) = unpack(np.stack(records))
        answers = zip(*[[scores.argmax(1) for scores in net(some)] for some in cells.split(512)])
        letters, numbers, _, blanks = [torch.cat(answer) for answer in answers]
        code, empty = (kind == CODE) & (clear >= 100), kind == EMPTY
        share = lambda hits, among: round(100 * hits[among].float().mean().item(), 2)
        return {
            'codes read right': share((letters == letter) & (numbers == number), code),
            'codes taken for empty': share(blanks == 1, code),
            'empty cells left empty': share(blanks == 1, empty),
        }

    def save(self, net, path):
        names = ['letter', 'num', 'len', 'blank']
        save_onnx(net, torch.zeros(2, 3, self.side, self.side), path, input_names=['img'], output_names=names,
                  dynamic_axes={name: {0: 'cells'} for name in ['img', *names]})


class Legend(Cell):
    """Reads the codes of the legend, which are cut out as black ink on white."""
    file = 'cellcnn_lgfull2.onnx'
    exporter = 'legend'
    coloured = False


class Print(Legend):
    """Reads codes, letters and digits that were cut out of colour lists, bars and chips piece by piece."""
    file = 'cellcnn_strip15.onnx'
    exporter = 'print'


class SmallCell(Cell):
    """Gives a second opinion on cells of a few pixels."""
    file = 'cellcnn_grid101v18b_full.onnx'
    exporter = 'small-cells'
    # Begins with what this one knows.
    kin = Cell.file

    def net(self):
        return CellNet(self.side, closer=True)


class FineCell(Cell):
    """Looks again, in more detail, at cells that were read unsurely."""
    file = 'cellcnn_hi64v5b_full.onnx'
    exporter = 'fine-cells'
    kin = Cell.file
    side = 2 * SIDE


class Block(FineCell):
    """Reads whole blocks of a legend as they are, for a vote on its codes."""
    file = 'cellcnn_strip64v7g_full.onnx'
    exporter = 'blocks'
